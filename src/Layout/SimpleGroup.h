#pragma once

#include "Layout/MutableElementGroup.h"

namespace vnx::Layout {

/// A sequence of elements that follow each other, or that are aligned within the same space.
class SimpleGroup : public iContentNode {
public:
    explicit SimpleGroup(ResourceProvider& resources, const MutableElementGroup::Settings& settings = {})
        : iContentNode(resources), m_settings(settings) {}

    MutableElementGroup::Settings& GetSettings() { return m_settings; }

    iMutableElement* AsMutable(const PaginationCtx& ctx) override;
    void Describe(iDescriptionWriter& writer) const override;

private:
    MutableElementGroup::Settings m_settings;
};

}  // namespace vnx::Layout
