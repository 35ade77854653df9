#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "PDF/QuadPoint.h"
#include "PDF/Text/TextStyle.h"

namespace vnx::PDF {

/// What is selected on a page.
struct Selection {
    std::vector<QuadPoint> quads;
    std::u16string text;
    std::string html;  ///< a fragment in ASCII; empty unless it was asked for
};

/// Adds to a selection its quadrilaterals, its text and, where wanted, the same text as HTML.
class SelectionOutput {
public:
    SelectionOutput(Selection& selection, bool with_html) : m_selection(selection), m_with_html(with_html) {}

    /// Joins it to the last one if it continues that within `distance`.
    void AddQuad(const QuadPoint& quad, double distance);

    /// To both text and HTML; a null `style` leaves the style as it is.
    void AddUnit(char16_t unit, const TextStyle* style);
    void AddText(std::u16string_view text) { m_selection.text += text; }
    void AddMarkup(std::string_view html);

    /// A line feed that ends the text becomes `replacement`.
    void ResolveLineEnd(std::u16string_view replacement);

    /// Text that belongs to no line; a blank and a line break set it off from what is there.
    void AddRun(std::u16string_view text);

    /// Of each stretch of white space within a line, the text keeps the first unit.
    void CollapseWhiteSpace();

    /// Closes the HTML.
    void Finish();

private:
    void OpenSpan(const TextStyle& style);
    void Escape(char16_t unit);

    Selection& m_selection;
    bool m_with_html;
    const TextStyle* mp_style = nullptr;
    char16_t m_high_surrogate = 0;  // waits for its partner
};

}  // namespace vnx::PDF
