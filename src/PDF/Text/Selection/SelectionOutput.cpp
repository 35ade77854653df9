#include "PDF/Text/Selection/SelectionOutput.h"

#include <algorithm>
#include <utility>

#include "Common/Ascii.h"
#include "Common/Unicode.h"
#include "Common/XMLEscape.h"
#include "PDF/Text/StyleAttribute.h"

namespace vnx::PDF {

namespace {

constexpr char32_t e_replacement = 0xFFFD;

/// The name stands in the style without quotes, so that any other character could add to that.
std::string ToFontFamily(const UString& font_name) {
    std::string family;
    for (const char16_t c : font_name)
        if (Ascii::IsLetterOrDigit(c) || c == ' ' || c == '-' || c == '_' || c == '.')
            family += static_cast<char>(c);
    return family;
}

bool IsSpaceInLine(char16_t unit) { return Common::IsUnicodeSpace(unit) && unit != '\r' && unit != '\n'; }

}  // namespace

void SelectionOutput::AddQuad(const QuadPoint& quad, double distance) {
    if (m_selection.quads.empty() || !MergeQuad(m_selection.quads.back(), quad, distance))
        m_selection.quads.push_back(quad);
}

void SelectionOutput::AddUnit(char16_t unit, const TextStyle* style) {
    m_selection.text += unit;
    if (!m_with_html)
        return;
    if (style && style != mp_style)
        OpenSpan(*style);
    Escape(unit == '\n' ? ' ' : unit);
}

void SelectionOutput::Escape(char16_t unit) {
    const char16_t high = std::exchange(m_high_surrogate, Uni::IsHighSurrogate(unit) ? unit : 0);
    if (high && Uni::IsLowSurrogate(unit)) {
        m_selection.html += Common::XMLEscapeChar(Uni::CombineSurrogates(high, unit));
        return;
    }
    if (high)
        m_selection.html += Common::XMLEscapeChar(e_replacement);
    if (!m_high_surrogate)
        m_selection.html += Common::XMLEscapeChar(Uni::IsSurrogate(unit) || unit >= 0xFFFE ? e_replacement : unit);
}

void SelectionOutput::AddMarkup(std::string_view html) {
    if (m_with_html)
        m_selection.html += html;
}

void SelectionOutput::OpenSpan(const TextStyle& record) {
    const TextExtractor::Style style(&record);
    if (mp_style)
        AddMarkup("</span>\n");
    AddMarkup("<span style=\"" + FormatStyleAttribute(style, ToFontFamily(style.GetFontName())) + "\">");
    mp_style = &record;
}

void SelectionOutput::ResolveLineEnd(std::u16string_view replacement) {
    if (m_selection.text.ends_with(u'\n')) {
        m_selection.text.pop_back();
        m_selection.text += replacement;
    }
}

void SelectionOutput::AddRun(std::u16string_view text) {
    if (text.empty())
        return;
    if (!m_selection.text.empty() && !m_selection.text.ends_with(u' '))
        AddText(u" ");
    if (!m_selection.html.empty())
        AddMarkup("\n<br>");
    for (const char16_t unit : text)
        AddUnit(unit, nullptr);
}

void SelectionOutput::CollapseWhiteSpace() {
    const auto rest = std::ranges::unique(m_selection.text,
                                          [](char16_t a, char16_t b) { return IsSpaceInLine(a) && IsSpaceInLine(b); });
    m_selection.text.erase(rest.begin(), rest.end());
}

void SelectionOutput::Finish() {
    if (mp_style)
        AddMarkup("</span>");
}

}  // namespace vnx::PDF
