#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Never throws on its data: what is no digit decodes to wrong bytes, and a missing "~>" does no harm.
class VNX_API ASCII85Decode : public ReadingFilter {
public:
    explicit ASCII85Decode(std::unique_ptr<Filter> source) : ReadingFilter(std::move(source)) {}

    const char* GetName() const override { return "ASCII85Decode"; }

protected:
    size_t Process() override;

private:
    int NextCharacter();
    size_t DecodeGroup(uint8_t* out);

    bool m_is_finished = false;
};

}  // namespace vnx::Filters
