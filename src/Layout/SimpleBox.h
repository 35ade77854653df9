#pragma once

#include <optional>

#include "Layout/SimpleBoxBorder.h"
#include "Layout/iContentElement.h"

namespace vnx::Layout {

enum ContentAlignment { eContentAlignmentInvalid, AlignmentBegin, AlignmentMiddle, AlignmentEnd };
const char* GetName(ContentAlignment alignment);
/// Where the child's origin lies in the region, on the axis of `d`.
int32_t GetPosition(ContentAlignment alignment, Direction d, const DirExtents& region, const DirExtents& child);

enum BoxScalability {
    eBoxScalabilityInvalid,
    BoxSizeFixed,
    BoxExpandToFill,  ///< the region
    BoxExpandToContents,
    BoxExpandToNeighbours  ///< on the same line
};

struct BoxSettings {
    // by axis, x before y
    ContentAlignment justification[2] = {AlignmentBegin, AlignmentBegin};
    BoxScalability scalability[2] = {BoxSizeFixed, BoxSizeFixed};
    // by side, in layout units
    int32_t padding[4] = {};
    int32_t margin[4] = {};

    void Describe(iDescriptionWriter& writer, double width, double height) const;
};

/// A rectangle with one element in it. Its origin is the bottom left corner.
class SimpleBox : public iContentNode {
public:
    using iContentNode::iContentNode;

    BoxSettings& GetSettings() { return m_settings; }
    const BoxSettings& GetSettings() const { return m_settings; }
    SimpleBoxBorder& GetBoxBorder() { return m_border; }
    const SimpleBoxBorder& GetBoxBorder() const { return m_border; }

    // In points
    virtual double GetWidth() const { return ToPoints(m_width); }
    virtual double GetHeight() const { return ToPoints(m_height); }
    virtual void SetWidth(double width) { m_width = FromPoints(width); }
    virtual void SetHeight(double height) { m_height = FromPoints(height); }

    /// Throws when there is a child already.
    void AddChild(iContentElement& child);

    iMutableElement* AsMutable(const PaginationCtx& ctx) override;
    void Describe(iDescriptionWriter& writer) const override;

private:
    BoxSettings m_settings;
    SimpleBoxBorder m_border;
    int32_t m_width = 0;
    int32_t m_height = 0;
};

}  // namespace vnx::Layout
