/*
 * Checks, describes and converts a box that holds a single element. The placing itself is left to
 * a TempSimpleBox that AsMutable makes for one pagination. GetPosition and the name table are free
 * functions because tables use them too: cells for the justification of their content, tables for
 * their alignment.
 */
#include "Layout/SimpleBox.h"

#include "Layout/LayoutException.h"
#include "Layout/TempSimpleBox.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {

const char* GetName(ContentAlignment alignment) {
    // Indexed by the enumerator's value, so the names must stand in the order of ContentAlignment.
    constexpr const char* names[] = {"eContentAlignmentInvalid", "AlignmentBegin", "AlignmentMiddle", "AlignmentEnd"};
    return names[alignment];
}

int32_t GetPosition(ContentAlignment alignment, Direction d, const DirExtents& region, const DirExtents& child) {
    switch (alignment) {
        case AlignmentBegin:
            return region.LeadingOffset(d, child);
        case AlignmentMiddle:
            return region.CentreOffset(d, child);
        case AlignmentEnd:
            return region.TrailingOffset(d, child);
        default:
            // An invalid alignment leaves the child's origin on that of the region.
            return 0;
    }
}

// The size comes from the caller, in points, because a derived box may compute it, as a table cell
// does from its columns and rows. Padding is stored in layout units and is converted here.
void BoxSettings::Describe(iDescriptionWriter& writer, double width, double height) const {
    constexpr const char* scalability_names[] = {"eBoxScalabilityInvalid", "BoxSizeFixed", "BoxExpandToFill",
                                                 "BoxExpandToContents", "BoxExpandToNeighbours"};
    writer.WriteText("Type", "iBox");
    writer.WriteDouble("Width", width);
    writer.WriteDouble("Height", height);
    writer.WriteText("HorizontalJustification", GetName(justification[0]));
    writer.WriteText("VerticalJustification", GetName(justification[1]));
    writer.WriteText("HorizontalScalability", scalability_names[scalability[0]]);
    writer.WriteText("VerticalScalability", scalability_names[scalability[1]]);
    writer.WriteDouble("InnerPaddingTop", ToPoints(padding[eUpDir]));
    writer.WriteDouble("InnerPaddingBottom", ToPoints(padding[eDownDir]));
    writer.WriteDouble("InnerPaddingLeft", ToPoints(padding[eLeftDir]));
    writer.WriteDouble("InnerPaddingRight", ToPoints(padding[eRightDir]));
}

void SimpleBox::AddChild(iContentElement& child) {
    // Checked before the element is linked, so a refused child leaves the box as it was.
    VNX_CHECK_AS(LayoutException, !FirstChild(), "A box can only have one child");
    iContentNode::AddChild(child);
}

iMutableElement* SimpleBox::AsMutable(const PaginationCtx& ctx) {
    auto& box = ctx.Make<TempSimpleBox>(*this);
    // The temporary box stands in for this one in the sequence, so it needs the same successor.
    box.SetNext(Next());
    return &box;
}

void SimpleBox::Describe(iDescriptionWriter& writer) const {
    m_settings.Describe(writer, GetWidth(), GetHeight());
    iContentNode::Describe(writer);
}

}  // namespace vnx::Layout
