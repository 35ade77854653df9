/*
 * Describes a group of elements and makes the mutable group that places them, which starts from
 * the same first child and takes this group's place before its next sibling.
 */
#include "Layout/SimpleGroup.h"

#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

// Indexed by the alignment's value, so the order must follow the enumeration.
constexpr const char* alignment_names[] = {"eSeriesAlignmentInvalid", "SeriesPlacementStart", "SeriesPlacementCentered",
                                           "SeriesPlacementBaseline", "SeriesPlacementEnd",   "SeriesPlacementNextTo"};

}  // namespace

iMutableElement* SimpleGroup::AsMutable(const PaginationCtx& ctx) {
    auto& group = ctx.Make<MutableElementGroup>(m_settings, FirstChild());
    group.SetNext(Next());
    return &group;
}

void SimpleGroup::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iGroup");
    // Only the axis of a direction is written, not which way it runs along it.
    writer.WriteUnsigned("HorizontalDirection", Axis(m_settings.horizontal_direction));
    writer.WriteUnsigned("VerticalDirection", Axis(m_settings.vertical_direction));
    writer.WriteText("HorizontalPlacement", alignment_names[m_settings.horizontal]);
    writer.WriteText("VerticalPlacement", alignment_names[m_settings.vertical]);
    iContentNode::Describe(writer);
}

}  // namespace vnx::Layout
