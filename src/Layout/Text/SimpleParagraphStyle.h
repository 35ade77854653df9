#pragma once

#include <vector>

#include "Layout/Direction.h"
#include "Layout/SimpleBoxBorder.h"
#include "Layout/Text/SimpleTextStyle.h"

namespace vnx::Layout {

enum TextJustification {
    eTextJustificationInvalid,
    TextJustifyLeft,
    TextJustifyRight,
    TextJustifyCenter,
    TextJustifyStart,
    TextJustifyEnd,
    TextJustifyBoth,
    TextJustifyDistribute
};

enum LineBreakMode {
    eLineBreakModeInvalid,
    LineBreakAutomatic,
    LineBreakManual,
    LineBreakCode  ///< continued lines begin with a tab
};

enum LineHeightRule { eLineHeightRuleInvalid, LineHeightAuto, LineHeightAtLeast, LineHeightExact };

/// How the text after a tab stands at its stop.
enum TabDirection {
    eTabDirectionInvalid,
    TabDirectionLeft,
    TabDirectionRight,
    TabDirectionCenter,
    TabDirectionDecimal
};

struct Tab {
    std::string fill_string;
    std::string alignment_string = ".";
    int32_t position = 0;  ///< in layout units, from the start of the line
    TabDirection alignment = TabDirectionLeft;

    void Describe(iDescriptionWriter& writer) const;
};

/// How a paragraph is laid out, and the style that its texts begin with. Lengths are in points.
class SimpleParagraphStyle : public SimpleTextStyle {
public:
    double GetStartIndent() const { return m_start_indent; }
    double GetEndIndent() const { return m_end_indent; }
    double GetTextIndent() const { return m_text_indent; }  ///< only stored
    double GetSpaceBefore() const { return m_space_before; }
    double GetSpaceAfter() const { return m_space_after; }
    void SetStartIndent(double indent) { m_start_indent = indent; }
    void SetEndIndent(double indent) { m_end_indent = indent; }
    void SetTextIndent(double indent) { m_text_indent = indent; }
    void SetSpaceBefore(double space) { m_space_before = space; }
    void SetSpaceAfter(double space) { m_space_after = space; }

    TextJustification GetJustificationMode() const { return m_justification; }
    void SetJustificationMode(TextJustification justification) { m_justification = justification; }
    LineBreakMode GetLineBreakingRule() const { return m_line_breaking_rule; }
    void SetLineBreakingRule(LineBreakMode rule) { m_line_breaking_rule = rule; }
    Direction GetFlowDirection() const { return m_flow_direction; }
    void SetFlowDirection(Direction direction) { m_flow_direction = direction; }
    Direction GetStackingDirection() const { return m_stacking_direction; }
    void SetStackingDirection(Direction direction) { m_stacking_direction = direction; }

    const SimpleBoxBorder& GetBorders() const { return m_borders; }
    SimpleBoxBorder& GetBorders() { return m_borders; }

    LineHeightRule GetLineHeightMode() const { return m_line_height_mode; }
    void SetLineHeightMode(LineHeightRule mode) { m_line_height_mode = mode; }
    double GetLineHeightMultiplier() const { return m_line_height_multiplier; }
    void SetLineHeightMultiplier(double multiplier) { m_line_height_multiplier = multiplier; }
    /// The one height that both of these set, each with the mode of its name.
    double GetLineHeight() const { return m_line_height; }
    void SetLineHeightExact(double height);
    void SetLineHeightAtLeast(double height);

    double GetDefaultTabStop() const { return m_default_tab_stop; }
    void SetDefaultTabStop(double distance) { m_default_tab_stop = distance; }
    /// 0: beyond the last stop, tabs lead to multiples of the default stop; else to every so many blanks.
    uint32_t GetSpacesPerTab() const { return m_spaces_per_tab; }
    void SetSpacesPerTab(uint32_t spaces) { m_spaces_per_tab = spaces; }

    /// Sorted by position.
    const std::vector<Tab>& GetTabStops() const { return m_tab_stops; }
    void SetTabStops(std::vector<Tab> stops);
    /// Where there is a stop already, only its alignment changes.
    void AddTabStop(const Tab& stop);
    /// The first stop beyond `position`, in layout units; `blank_width` is that of the paragraph's font.
    Tab GetNextTabStop(int32_t position, int32_t blank_width) const;

    /// Copies all but the indents at the sides, the space around and the tab stops.
    void AssignNested(const SimpleParagraphStyle& other);

    void Describe(iDescriptionWriter& writer) const;

private:
    SimpleBoxBorder m_borders;
    double m_start_indent = 0;
    double m_end_indent = 0;
    double m_text_indent = 0;
    double m_space_before = 0;
    double m_space_after = 0;
    double m_line_height_multiplier = 1;
    double m_line_height = 0;
    double m_default_tab_stop = 72;
    uint32_t m_spaces_per_tab = 0;
    TextJustification m_justification = TextJustifyLeft;
    LineBreakMode m_line_breaking_rule = LineBreakAutomatic;
    LineHeightRule m_line_height_mode = LineHeightAuto;
    Direction m_stacking_direction = eDownDir;
    Direction m_flow_direction = eRightDir;
    std::vector<Tab> m_tab_stops;
};

}  // namespace vnx::Layout
