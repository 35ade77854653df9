#include "Convert/Pdf2Html/TextLayer.h"

#include <algorithm>
#include <cmath>

#include "Common/Boxes.h"
#include "Common/NumberText.h"
#include "Common/PlaneGeometry.h"
#include "Common/Unicode.h"
#include "Common/XMLEscape.h"
#include "PDF/Content/ElementQueries.h"

namespace vnx::pdf2html {
namespace {

using Common::Matrix2D;

/// Browsers show no larger letters than some thousand pixels.
constexpr double e_largest_font_size = 2000;

/// In ems: a wider gap parts words.
constexpr double e_word_gap = 0.15;

/// As many decimals as are written, so that what looks alike shares a class.
double Rounded(double value) { return std::round(value * 1e6) / 1e6; }

Matrix2D WithoutShift(const Matrix2D& matrix) { return {matrix.m_a, matrix.m_b, matrix.m_c, matrix.m_d, 0, 0}; }

bool IsFinite(const Matrix2D& matrix) {
    return std::isfinite(matrix.m_a + matrix.m_b + matrix.m_c + matrix.m_d + matrix.m_h + matrix.m_v);
}

/// To these CSS adds the word spacing.
bool IsWordSeparator(char16_t unit) {
    return unit == u' ' || unit == 0x00A0 || unit == 0x1361 || unit == 0x0F0B || unit == 0x0F0C;
}

/// Browsers reorder or reshape the letters of other scripts when they share an element.
bool IsPlainLetter(char16_t unit) {
    return unit < 0x0590 || (unit >= 0x1E00 && unit < 0xA4D0) || (unit >= 0xAC00 && unit < 0xD7B0) ||
           (unit >= 0xFB00 && unit < 0xFB1D);
}

const PDF::GState::Paint& GetPaintOf(const PDF::Element& text, PDF::GState::Side side) {
    return text.GetGState()->GetPaint(side);
}

}  // namespace

void TextLayer::WriteText(const PDF::Element& text) {
    if (!IsShown(text))
        return;
    const PDF::GState& state = *text.GetGState();
    const double size = state.GetFontSize(), width = size * state.GetHorizontalScale() / 100;
    const Matrix2D to_layer = Matrix2D(e_units, 0, 0, e_units, 0, 0) * m_settings.to_display * text.GetCTM() *
                              text.GetTextMatrix() * Matrix2D(width, 0, 0, size, 0, 0);
    const std::optional<Style> style = GetStyle(text, to_layer);
    if (!style)
        return;

    const auto to_ems = [&](double x, double y) { return Point{x / width, y / size}; };
    // Browsers write on to the right, so characters that stand above each other are written one by one.
    const bool is_vertical = !state.GetFont().IsHorizontalMode();
    Run run{.is_plain = !is_vertical};
    for (const PDF::CharData& character : text.GetChars()) {
        const auto [font, record] = m_fonts.AddGlyph(state.GetFont(), character);
        const Point place = to_ems(character.x, character.y);
        if (run.font != &font || is_vertical) {
            run.end = place;
            WriteRun(run, *style, to_layer);
            run = {.font = &font, .is_plain = !is_vertical, .start = place};
        }
        // Browsers don't agree on the spacing of a blank that begins a line.
        if (run.markup.empty() && style->word_spacing != 0 && character.char_code == ' ' && !record.IsSubstituted()) {
            Separate(" ");
            run.font = nullptr;
            continue;
        }
        AddCharacter(character, record, run);
    }
    const Point end = text.GetTextEndPoint();
    run.end = to_ems(end.x, end.y + state.GetTextRise());  // as high as the characters
    WriteRun(run, *style, to_layer);
}

bool TextLayer::IsShown(const PDF::Element& text) const {
    const PDF::GState& state = *text.GetGState();
    CommonRect box;
    return text.IsOCVisible() && !text.GetChars().empty() && state.GetTextRenderMode() != PDF::GState::e_clip_text &&
           state.GetFont().GetType() != PDF::Font::e_Type3 &&
           (!text.GetBBox(box) || BoxesTouch(box.Normalized(), m_settings.visible_box));
}

std::optional<TextLayer::Style> TextLayer::GetStyle(const PDF::Element& text, const Matrix2D& to_layer) const {
    Matrix2D scale, shear, rotation, translation;
    if (!IsFinite(to_layer) || !to_layer.Decompose(scale, shear, rotation, translation))
        return std::nullopt;
    const double size = std::max((std::abs(scale.m_a) + std::abs(scale.m_d)) / 2, e_units);
    const PDF::GState& state = *text.GetGState();

    Style style;
    style.to_layer = WithoutShift(to_layer);
    style.transform = {Rounded(to_layer.m_a / size),
                       Rounded(-to_layer.m_b / size),
                       Rounded(-to_layer.m_c / size),
                       Rounded(to_layer.m_d / size),
                       0,
                       0};
    style.magnification = std::max(size / e_largest_font_size, 1.0);
    style.font_size = std::round(size / style.magnification);
    style.letter_spacing = style.font_size * state.GetCharSpacing() / state.GetFontSize();
    style.word_spacing = style.font_size * state.GetWordSpacing() / state.GetFontSize();
    // Lines are as wide as the page's own matrix makes them, whatever that of the text.
    const double user_scale = std::sqrt(std::abs((m_settings.to_display * text.GetCTM()).Determinant()));
    style.paint = GetPaint(text, e_units * user_scale / style.magnification);
    return style;
}

std::string TextLayer::GetPaint(const PDF::Element& text, double scale) const {
    std::string style;
    const auto get_color = [&](PDF::GState::Side side) {
        const PDF::GState::Paint& paint = GetPaintOf(text, side);
        return ColorToCSS(paint.color, paint.color_space);
    };
    if (m_settings.is_transparent || (!text.IsStroked() && !text.IsFilled())) {
        AppendStyle("color", "transparent", style);
        return style;
    }
    if (text.IsFilled())
        AppendStyle("color", get_color(PDF::GState::e_fill), style);
    if (text.IsStroked()) {
        const double width = text.GetGState()->GetLineWidth();
        const std::string pixels = Common::FormatGeneral((width > 0 ? width : 0.25) * scale) + "px ";
        AppendStyle("-webkit-text-stroke", pixels + get_color(PDF::GState::e_stroke), style);
        AppendStyle("-webkit-text-fill-color", text.IsFilled() ? get_color(PDF::GState::e_fill) : "transparent", style);
    }
    const PDF::GState& state = *text.GetGState();
    const double opacity = PDF::GetOpacity(state, text.IsFilled() ? PDF::GState::e_fill : PDF::GState::e_stroke);
    if (opacity < 1)
        AppendStyle("opacity", std::max(opacity, 0.0), "", style);
    return style;
}

void TextLayer::AddCharacter(const PDF::CharData& character, const pdf2xps::XPSFont::CharRecord& record,
                             Run& run) const {
    if (record.IsSubstituted()) {
        run.markup += "&#" + std::to_string(record.cmap_code) + ";";
        run.is_visible |= m_fonts.IsVisible(record);
        run.ends_with_blank = false;
        return;
    }
    const std::string text = Common::XMLEscapeToUtf8(UString(record.text));
    // The word spacing of a page goes by the code, that of a browser by the character.
    if (Common::IsUnicodeSpace(record.text[0]) && character.char_code != ' ')
        run.markup += "<span style=\"word-spacing:0px;\">" + text + "</span>";
    else
        run.markup += text;
    run.has_inner_blank |= IsWordSeparator(record.text[0]);
    run.ends_with_blank = Common::IsUnicodeSpace(record.text[0]);
    run.is_plain &= IsPlainLetter(record.text[0]);
    run.is_visible = true;
}

void TextLayer::WriteRun(const Run& run, const Style& style, const Matrix2D& to_layer) {
    if (!run.is_visible)
        return;
    SeparateFrom(run, to_layer);
    if (!ContinueLine(run, style, to_layer))
        StartRun(run, style, to_layer);
}

/// Pages show words and lines by gaps alone. Text that is searched or copied needs characters between them.
void TextLayer::SeparateFrom(const Run& run, const Matrix2D& to_layer) {
    constexpr double e_line_distance = 0.7;
    if (!m_line || m_line->ends_with_blank)
        return;
    const Matrix2D to_ems = m_line->style.to_layer.Inverse();
    const auto get_gap = [&](const Point& from, const Point& to) {
        return to_ems.Mult({to.x - from.x, to.y - from.y});
    };
    const Point start = to_layer.Mult(run.start), end = to_layer.Mult(run.end);
    const Point gap = get_gap(m_line->end, start);
    // Some scripts go on at the left.
    const double distance = std::max(gap.x, get_gap(end, m_line->start).x);
    double height = std::abs(gap.y);
    if (distance >= -e_word_gap)  // a small raised number is on the line of the larger letters behind it
        height *= std::min(YScale(m_line->style.to_layer) / YScale(to_layer), 1.0);
    if (distance <= e_word_gap && height <= e_line_distance)
        return;
    Separate(height > e_line_distance ? "\n" : " ");
}

void TextLayer::Separate(std::string_view blank) {
    if (!m_line || m_line->ends_with_blank)
        return;
    // Out of the flow, it moves nothing.
    m_out.WriteRaw(m_settings.joins_runs && blank == " " ? "<span class=\"s0\"> </span>" : blank);
    m_line->ends_with_blank = true;
}

void TextLayer::StartRun(const Run& run, const Style& style, const Matrix2D& to_layer) {
    EndLine();
    const double em = std::max<double>(PDF::Font(run.font->font_dict).GetUnitsPerEm(), 1);
    const auto [ascent, descent] = m_fonts.GetAscentDescent(*run.font);
    // Browsers put the lowest point of the font there.
    const Point corner = to_layer.Mult({run.start.x, run.start.y + descent / em});
    const size_t open_before = m_out.GetOpenCount();

    std::string place;
    AppendStyle("left", corner.x, "px", place);
    AppendStyle("bottom", corner.y, "px", place);
    const CssLength left{0, CssLength::e_percent}, bottom{100, CssLength::e_percent};
    if (style.magnification > 1) {
        const std::string magnify =
            m_resources.GetTransformClass({style.magnification, 0, 0, style.magnification, 0, 0});
        m_out.AddAttribute("style", place);
        m_out.AddAttribute("class", "s1 " + magnify + " " + m_resources.GetOriginClass(left, bottom));
        m_out.StartElement("div");
        place = "bottom:0px;";
    }

    const double line_height = std::max((ascent - descent) / em, 1.0);
    std::string classes = "s1 " + ResourceTracker::GetFontClass(*run.font) + " " +
                          m_resources.GetFontSizeClass({style.font_size, CssLength::e_px}) + " " +
                          m_resources.GetLineHeightClass({line_height, CssLength::e_number});
    if (!style.transform.IsIdentity())
        classes +=
            " " + m_resources.GetTransformClass(style.transform) + " " + m_resources.GetOriginClass(left, bottom);
    if (style.letter_spacing != 0)
        AppendStyleFixed("letter-spacing", style.letter_spacing, "px", place);
    if (style.word_spacing != 0 && (m_settings.joins_runs || run.has_inner_blank))
        AppendStyleFixed("word-spacing", style.word_spacing, "px", place);

    m_out.AddAttribute("style", place + style.paint).AddAttribute("class", classes);
    m_out.StartElement("span");
    m_out.WriteRaw(run.markup);
    m_line = {.style = style,
              .font = run.font,
              .start = to_layer.Mult(run.start),
              .end = to_layer.Mult(run.end),
              .open_elements = m_out.GetOpenCount() - open_before,
              .ends_with_blank = run.ends_with_blank,
              .is_plain = run.is_plain};
}

bool TextLayer::ContinueLine(const Run& run, const Style& style, const Matrix2D& to_layer) {
    if (!m_line || m_line->is_complete || m_line->font != run.font || m_line->style.to_layer != style.to_layer ||
        m_line->style.paint != style.paint)
        return false;
    const Point start = to_layer.Mult(run.start);
    const Point gap = style.to_layer.Inverse().Mult({start.x - m_line->end.x, start.y - m_line->end.y});
    if (std::abs(gap.y) > 0.01 || gap.x < -1)
        return false;
    // Whole lines would lose some of their places, but a word that kerning cuts up must be found.
    const bool is_same_word =
        std::abs(gap.x) <= e_word_gap && !m_line->ends_with_blank && m_line->is_plain && run.is_plain;
    if (!m_settings.joins_runs && !is_same_word)
        return false;

    std::string child;
    if (m_settings.joins_runs || style.letter_spacing != m_line->style.letter_spacing)
        AppendStyleFixed("letter-spacing", style.letter_spacing, "px", child);
    if (style.word_spacing != m_line->style.word_spacing || (style.word_spacing != 0 && run.has_inner_blank))
        AppendStyleFixed("word-spacing", style.word_spacing, "px", child);
    const double margin = gap.x * style.font_size;
    if (m_settings.joins_runs || std::abs(margin) >= 0.05)
        AppendStyleFixed("margin-left", margin, "px", child);
    if (child.empty())
        m_out.WriteRaw(run.markup);
    else
        m_out.AddAttribute("style", child).WriteElement("span", run.markup);
    m_line->start = to_layer.Mult(run.start);
    m_line->end = to_layer.Mult(run.end);
    m_line->ends_with_blank = run.ends_with_blank;
    return true;
}

void TextLayer::EndTextObject() {
    if (m_line && m_settings.joins_runs)
        m_line->is_complete = true;
}

void TextLayer::EndLine() {
    if (m_line)
        for (size_t i = 0; i < m_line->open_elements; ++i)
            m_out.EndElement();
    m_line.reset();
}

}  // namespace vnx::pdf2html
