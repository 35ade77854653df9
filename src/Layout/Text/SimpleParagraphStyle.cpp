#include "Layout/Text/SimpleParagraphStyle.h"

#include <algorithm>

#include "Common/Numeric.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {
namespace {

/// The first multiple of `step` beyond `position`.
int32_t NextMultiple(int32_t position, int64_t step) {
    if (step <= 0)
        return position;
    const int64_t steps = position / step + (position >= 0 ? 1 : 0);
    return Common::SaturateCast<int32_t>(steps * step);
}

constexpr const char* justification_names[] = {"eTextJustificationInvalid", "TextJustifyLeft",      "TextJustifyRight",
                                               "TextJustifyCenter",         "TextJustifyStart",     "TextJustifyEnd",
                                               "TextJustifyBoth",           "TextJustifyDistribute"};

}  // namespace

void Tab::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "Tab");
    writer.WriteText("FillString", fill_string);
    writer.WriteText("AlignmentString", alignment_string);
    writer.WriteUnsigned("Position", position);
    writer.WriteUnsigned("Alignment", alignment);
}

void SimpleParagraphStyle::SetLineHeightExact(double height) {
    m_line_height = height;
    m_line_height_mode = LineHeightExact;
}

void SimpleParagraphStyle::SetLineHeightAtLeast(double height) {
    m_line_height = height;
    m_line_height_mode = LineHeightAtLeast;
}

void SimpleParagraphStyle::SetTabStops(std::vector<Tab> stops) {
    m_tab_stops = std::move(stops);
    std::ranges::stable_sort(m_tab_stops, {}, &Tab::position);
}

void SimpleParagraphStyle::AddTabStop(const Tab& stop) {
    const auto place = std::ranges::lower_bound(m_tab_stops, stop.position, {}, &Tab::position);
    if (place != m_tab_stops.end() && place->position == stop.position)
        place->alignment = stop.alignment;
    else
        m_tab_stops.insert(place, stop);
}

Tab SimpleParagraphStyle::GetNextTabStop(int32_t position, int32_t blank_width) const {
    const auto stop = std::ranges::upper_bound(m_tab_stops, position, {}, &Tab::position);
    if (stop != m_tab_stops.end())
        return *stop;
    const int64_t step = m_spaces_per_tab ? int64_t{m_spaces_per_tab} * blank_width : FromPoints(m_default_tab_stop);
    return {.position = NextMultiple(position, step)};
}

void SimpleParagraphStyle::AssignNested(const SimpleParagraphStyle& other) {
    *this = other;
    m_start_indent = m_end_indent = m_space_before = m_space_after = 0;
    m_tab_stops.clear();
}

void SimpleParagraphStyle::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "iParagraphStyle");
    writer.WriteDouble("StartIndent", m_start_indent);
    writer.WriteDouble("TextIndent", m_text_indent);
    writer.WriteDouble("EndIndent", m_end_indent);
    writer.WriteDouble("SpaceBefore", m_space_before);
    writer.WriteDouble("SpaceAfter", m_space_after);
    writer.WriteUnsigned("LineBreakingRule", m_line_breaking_rule);
    writer.WriteText("JustificationMode", justification_names[m_justification]);
    writer.AddChild("Borders");
    writer.WriteDouble("DefaultTabStop", m_default_tab_stop);
    writer.WriteInt("SpacesPerTab", static_cast<int32_t>(m_spaces_per_tab));
    writer.WriteUnsigned("FlowDirection", Axis(m_flow_direction));
    writer.WriteUnsigned("StackingDirection", Axis(m_stacking_direction));
    writer.WriteDouble("LineHeightMultiplier", m_line_height_multiplier);
    writer.WriteDouble("LineHeightExact", m_line_height);
    writer.WriteDouble("LineHeightAtLeast", m_line_height);
    writer.WriteUnsigned("LineHeightMode", m_line_height_mode);
    const auto stops = writer.AddList("TabStops");
    for (const Tab& stop : m_tab_stops)
        stop.Describe(*stops->AddChild(""));
    SimpleTextStyle::Describe(writer);
}

}  // namespace vnx::Layout
