#include "PDF/Text/TextOptimizer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Common/Numeric.h"

namespace vnx::PDF {
namespace {

using Common::AlmostEqual;
using Common::Matrix2D;

/// In text space.
double GetEmWidth(const GState& state) { return state.GetFontSize() * state.GetHorizontalScale() / 100; }

bool IsOptimizableText(const Element& text) {
    const GState& state = *text.GetGState();
    return text.GetType() == Element::e_text && !text.GetChars().empty() && state.GetFont() &&
           std::abs(state.GetFontSize()) >= 1e-5 && state.GetHorizontalScale() != 0;
}

Matrix2D GetTextRenderMatrix(const GState& state, const Matrix2D& text_to_page) {
    return text_to_page * Matrix2D(GetEmWidth(state), 0, 0, state.GetFontSize(), 0, 0);
}

bool HaveSameShape(const Matrix2D& a, const Matrix2D& b) {
    return AlmostEqual(a.m_a, b.m_a) && AlmostEqual(a.m_b, b.m_b) && AlmostEqual(a.m_c, b.m_c) &&
           AlmostEqual(a.m_d, b.m_d);
}

const SDF::Obj* GetMaskDict(const GState& state) {
    return state.GetSoftMask() ? state.GetSoftMask()->GetSDFObj() : nullptr;
}

bool TextStatesMatch(const GState& a, const GState& b) {
    return a.GetCTM() == b.GetCTM() && a.GetStrokeColor() == b.GetStrokeColor() &&
           a.GetFillColor() == b.GetFillColor() && a.GetBlendMode() == b.GetBlendMode() &&
           a.GetFillOpacity() == b.GetFillOpacity() && a.GetStrokeOpacity() == b.GetStrokeOpacity() &&
           GetMaskDict(a) == GetMaskDict(b) && a.GetTextRenderMode() == b.GetTextRenderMode() &&
           AlmostEqual(a.GetWordSpacing(), b.GetWordSpacing());
}

/// Through the setters, so that the change list has them.
void CopyAppearance(const GState& from, GState& to) {
    to.SetAISFlag(from.GetAISFlag());
    to.SetAutoStrokeAdjust(from.GetAutoStrokeAdjust());
    to.SetBlackGenFunct(from.GetBlackGenFunct());
    to.SetBlendMode(from.GetBlendMode());
    to.SetFillColorSpace(from.GetFillColorSpace());
    to.SetFillColor(from.GetFillPattern(), from.GetFillColor());
    to.SetFillOpacity(from.GetFillOpacity());
    to.SetFillOverprint(from.GetFillOverprint());
    to.SetFlatness(from.GetFlatness());
    to.SetLineWidth(from.GetLineWidth());
    to.SetOverprintMode(from.GetOverprintMode());
    to.SetRenderingIntent(from.GetRenderingIntent());
    to.SetSmoothnessTolerance(from.GetSmoothnessTolerance());
    to.SetSoftMask(from.GetSoftMask());
    to.SetStrokeColorSpace(from.GetStrokeColorSpace());
    to.SetStrokeColor(from.GetStrokePattern(), from.GetStrokeColor());
    to.SetStrokeOpacity(from.GetStrokeOpacity());
    to.SetStrokeOverprint(from.GetStrokeOverprint());
    to.SetTextRenderMode(from.GetTextRenderMode());
    to.SetTextRise(from.GetTextRise());
    to.SetHorizontalScale(from.GetHorizontalScale());
    to.SetWordSpacing(from.GetWordSpacing());
}

Point GetFirstOrigin(const Element& text) {
    const GState& state = *text.GetGState();
    if (state.GetFont().IsHorizontalMode())
        return {text.GetChars()[0].x, text.GetChars()[0].y - state.GetTextRise()};
    return {text.GetTextEndPoint().x, text.GetTextEndPoint().y - text.GetTextLength()};
}

}  // namespace

// Collecting

bool TextOptimizer::AddElement(Element& text) {
    if (!IsOptimizableText(text))
        return false;
    if (m_characters.empty())
        StartRun(text);
    else if (!m_breaks.empty() || !Matches(text))
        return true;
    AddNextRun(text);
    return false;
}

/// From an element's text space to ems from the line's first glyph.
Point TextOptimizer::ToLine(const Element& text, Point point) const {
    const auto [x, y] = (m_text_to_page.Inverse() * text.GetCTM() * text.GetTextMatrix()).Mult(point);
    return {(x - m_origin.x) / GetEmWidth(m_state), (y - m_origin.y - m_state.GetTextRise()) / m_state.GetFontSize()};
}

/// Vertical text is never merged.
bool TextOptimizer::Matches(Element& text) const {
    GState& state = *text.GetGState();
    if (state.GetFont() != m_state.GetFont() || !state.GetFont().IsHorizontalMode())
        return false;
    const Point start = ToLine(text, {text.GetChars()[0].x, text.GetChars()[0].y});
    if (HaveSameShape(GetTextRenderMatrix(state, text.GetCTM() * text.GetTextMatrix()),
                      GetTextRenderMatrix(m_state, m_text_to_page)) &&
        std::abs(start.y) < 0.0001 && !Common::DefinitelyLess(start.x, m_run_start))
        return TextStatesMatch(state, m_state);
    if (auto* own = dynamic_cast<GStateImpl*>(&state))
        own->ClearChangeList();
    return false;
}

void TextOptimizer::StartRun(const Element& text) {
    m_state = GStateImpl(*text.GetGState());
    m_text_to_page = text.GetCTM() * text.GetTextMatrix();
    m_origin = GetFirstOrigin(text);
    m_bytes.clear();
}

void TextOptimizer::AddNextRun(const Element& text) {
    const GState& state = *text.GetGState();
    const Font& font = state.GetFont();
    m_run_start = ToLine(text, {text.GetChars()[0].x, text.GetChars()[0].y}).x;
    if (!m_characters.empty()) {
        m_characters.back().spacing += m_run_start - m_run_end;
        m_characters.back().ends_run = true;
    }
    m_run_end = m_run_start + text.GetTextLength() / GetEmWidth(state);

    const double width_scale = font.GetType() == Font::e_Type3 ? font.GetType3FontMatrix().m_a : 0.001;
    for (const CharData& c : text.GetChars()) {
        const bool is_blank = c.char_code == ' ' && c.bytes == 1;
        m_characters.push_back({m_bytes.size(), font.GetWidth(c.char_code) * width_scale,
                                state.GetCharSpacing() / state.GetFontSize(),
                                is_blank ? state.GetWordSpacing() / state.GetFontSize() : 0, false});
        m_bytes.insert(m_bytes.end(), c.char_data, c.char_data + c.bytes);
    }
}

// Planning

void TextOptimizer::PlanTextElements() {
    const bool is_horizontal = m_state.GetFont().IsHorizontalMode();
    if (is_horizontal && m_state.GetWordSpacing() < -1) {
        for (Character& c : m_characters)
            c.spacing += std::exchange(c.word_spacing, 0);
        m_state.SetWordSpacing(0);
    }
    if (is_horizontal)
        m_breaks = FindSpacingBreaks();
    if (std::vector<size_t> run_breaks = FindRunBreaks(); m_breaks.size() > 1 && run_breaks.size() <= m_breaks.size())
        m_breaks = std::move(run_breaks);
    if (m_breaks.empty() || m_breaks.back() + 1 != m_characters.size())
        m_breaks.push_back(m_characters.size() - 1);
    m_step = 0;
    m_position = 0;
}

/// A run ends where one spacing for all its characters would move them by a tenth of a mean width in all.
std::vector<size_t> TextOptimizer::FindSpacingBreaks() const {
    std::vector<size_t> breaks;
    if (m_characters.size() < 3)
        return breaks;
    double tolerance = 0;
    for (const Character& c : m_characters)
        tolerance += 0.1 * c.width / static_cast<double>(m_characters.size());

    size_t start = 0;
    double sum = m_characters[0].spacing, least = sum, most = sum;
    for (size_t i = 1; i < m_characters.size(); ++i) {
        const double spacing = m_characters[i].spacing;
        sum += spacing;
        least = std::min(least, spacing);
        most = std::max(most, spacing);
        if ((most - least) * static_cast<double>(i - start) < tolerance)
            continue;  // evenly spaced text stays linear
        const double mean = sum / static_cast<double>(i - start + 1);
        double deviation = 0;
        for (size_t k = start; k < i; ++k)
            deviation += std::abs(mean - m_characters[k].spacing);
        if (deviation >= tolerance) {
            breaks.push_back(start = i);
            sum = least = most = spacing;
        }
    }
    return breaks;
}

std::vector<size_t> TextOptimizer::FindRunBreaks() const {
    std::vector<size_t> breaks;
    for (size_t i = 0; i < m_characters.size(); ++i)
        if (m_characters[i].ends_run)
            breaks.push_back(i);
    return breaks;
}

// Handing out

Element* TextOptimizer::Next() {
    if (m_characters.empty())
        return nullptr;
    if (m_breaks.empty())
        PlanTextElements();

    const size_t step = m_step++;
    m_builder.BeginElement();
    if (step == 0) {
        BuildTextBegin();
    } else if (step <= m_breaks.size()) {
        BuildTextElement(step == 1 ? 0 : m_breaks[step - 2] + 1, m_breaks[step - 1]);
    } else {
        m_builder.EndText();
        Clear();
    }
    return &m_builder;
}

void TextOptimizer::BuildTextBegin() {
    m_builder.Reset();
    m_builder.BeginText();
    m_builder.State().SetFont(m_state.GetFont(), m_state.GetFontSize());
    m_builder.SetTextMatrix(m_text_to_page * Matrix2D(1, 0, 0, 1, m_origin.x, m_origin.y));
}

void TextOptimizer::BuildTextElement(size_t first, size_t last) {
    const auto characters = std::span(m_characters).subspan(first, last - first + 1);
    const size_t end_byte = last + 1 < m_characters.size() ? m_characters[last + 1].first_byte : m_bytes.size();
    double inner_spacing = 0, length = 0;
    for (const Character& c : characters) {
        inner_spacing += &c != &characters.back() ? c.spacing : 0;
        length += c.width + c.spacing + c.word_spacing;
    }

    GState& state = m_builder.State();
    CopyAppearance(m_state, state);
    state.SetCharSpacing(last > first ? inner_spacing / static_cast<double>(last - first) * state.GetFontSize() : 0);
    const double pen = m_builder.GetTextEndPoint().x / GetEmWidth(state);
    m_builder.SetOwnedText(std::span(m_bytes).subspan(characters[0].first_byte, end_byte - characters[0].first_byte));
    if (first > 0) {
        m_builder.SetPosAdjustment((pen - m_position) * 1000);
        m_builder.UpdateTextMetrics();
    }
    m_position += length;
}

}  // namespace vnx::PDF
