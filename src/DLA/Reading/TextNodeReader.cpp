#include "DLA/Reading/TextNodeReader.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Common/PlaneGeometry.h"
#include "Common/Unicode.h"
#include "DLA/Geometry.h"
#include "Markup/ResourceTracker.h"
#include "PDF/Content/TextOutline.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Text/BracketShape.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "SDF/Obj.h"
#include "icu/BIDIwrap.h"
#include "icu/TextFolding.h"

namespace vnx::DLA {
namespace {

/// What shows less than a fifth of itself counts as hidden.
bool IsShown(const CommonRect& glyph, const CommonRect& clip) {
    return BoxesOverlap(glyph, clip) && GetArea(Intersection(glyph, clip)) >= 0.2 * GetArea(glyph);
}

/// Counter-clockwise. Rounding must not tell apart what runs along an axis.
double GetAngle(Point direction) {
    constexpr double e_noise = 1e-9;
    for (double* part : {&direction.x, &direction.y})
        if (std::abs(*part) < e_noise)
            *part = 0;
    return std::atan2(direction.y, direction.x);
}

/// Many fonts, those of mathematical signs above all, have such a high box that a sign would reach into the next line.
CommonRect CutToLine(CommonRect metric, const CommonRect& ink, double baseline, double font_size) {
    const auto [descent, ascent] = std::minmax({-0.25 * font_size, 0.75 * font_size});
    metric.y1 = std::max(metric.y1, std::min(ink.y1, baseline + descent));
    metric.y2 = std::min(metric.y2, std::max(ink.y2, baseline + ascent));
    return metric;
}

/// In glyph units, as wide as the character's advance.
CommonRect GetUsualGlyph(const PDF::Font& font, uint32_t char_code) {
    const double em = font.GetUnitsPerEm(), width = PDF::GetGlyphUnitAdvance(font, char_code);
    const bool points_down = PDF::GetGlyphUnitMatrix(font).m_d < 0;
    return points_down ? CommonRect(0, -0.75 * em, width, 0.2 * em) : CommonRect(0, -0.2 * em, width, 0.75 * em);
}

/// On the page: along the line in which the text runs, and back above it.
std::array<Point, 4> GetCorners(const CommonRect& box, const PDF::TextState& state) {
    std::array<Point, 4> corners = Transformed(
        std::array<Point, 4>{
            {{box.x1, box.y1}, {box.x2, box.y1}, {box.x2, box.y2}, {box.x1, box.y2}}
    },
        state.matrix);
    if (!state.is_horizontal)
        std::ranges::rotate(corners, corners.begin() + 1);
    auto& [start, end, above_end, above_start] = corners;
    if (Dot(end - start, state.direction) < 0) {
        std::swap(start, end);
        std::swap(above_start, above_end);
    }
    if (Cross(state.direction, above_start - start) < 0) {
        std::swap(start, above_start);
        std::swap(end, above_end);
    }
    return corners;
}

/// Text of scripts that are written to the left, in the order in which it is painted. Words are kept like that until a
/// line is whole.
std::u16string ToPaintedOrder(const std::u16string& text) {
    return CountRightToLeft(text) > 0 ? std::u16string(ICU::TransformBidi(UString(text), true).View()) : text;
}

/// Whether all of it is from scripts between Hebrew and Mongolian, whose letters carry signs or run into each other.
bool IsPaintedInPieces(std::u16string_view text) {
    return std::ranges::all_of(text, [](char16_t unit) {
        return (unit >= 0x590 && unit < 0x1100) || (unit >= 0x1700 && unit < 0x1D00) || unit == 0x200C ||
               unit == 0x200D || ICU::IsRightToLeft(unit);
    });
}

bool IsPrivate(char16_t unit) { return unit >= 0xE000 && unit < 0xF900; }

bool HasOnlyMarks(const TextNode& node) { return std::ranges::all_of(node.m_text.View(), ICU::IsMark); }

bool LookAlike(const TextNode& a, const TextNode& b) {
    return a.m_style.m_font == b.m_style.m_font && a.m_style.m_font_size == b.m_style.m_font_size &&
           a.m_fill_color == b.m_fill_color && a.m_angle == b.m_angle;
}

}  // namespace

uint32_t CountRightToLeft(std::u16string_view text) {
    return static_cast<uint32_t>(std::ranges::count_if(text, ICU::IsRightToLeft));
}

void TextNodeReader::BeginSpan(PDF::SpanText text) {
    m_span = std::move(text);
    m_span.text = ToPaintedOrder(m_span.text);
    m_is_span_told = false;
}

void TextNodeReader::ReadText(const PDF::Element& text, const CommonRect& clip, const std::vector<bool>& hidden) {
    const PDF::GState& state = *text.GetGState();
    if (text.GetChars().empty() || !GetTextElementInfo(text, m_state))
        return;
    FontInfo& font = GetFont(state.GetFont());
    const TextStyle style{.m_italic = font.is_italic,
                          .m_font_size = m_state.style.size,
                          .m_font_weight = font.weight,
                          .m_font = state.GetFont().GetSDFObj()};
    const bool is_outline = text.IsStroked() && !text.IsFilled();
    const RegionColor& color = m_colors.Get(state, is_outline ? PDF::GState::e_stroke : PDF::GState::e_fill);
    const Common::Matrix2D glyph_matrix = PDF::GetGlyphMatrix(text), glyph_to_page = m_state.matrix * glyph_matrix;
    const double glyph_scale = YScale(glyph_to_page);
    const bool is_mirrored = glyph_to_page.m_a * glyph_to_page.m_d < glyph_to_page.m_b * glyph_to_page.m_c;
    const bool spacing_parts_words =
        m_state.font_type != PDF::Font::e_Type3 &&
        PDF::SpacingPartsWords(text, m_state.is_horizontal ? m_state.font_size : -m_state.font_size);

    m_word = {};
    for (size_t i = 0; i < text.GetChars().size(); ++i) {
        const PDF::CharData& c = text.GetChars()[i];
        const Character& character = GetCharacter(font, c);
        const CommonRect box = character.ink ? MeasureGlyph(font, *character.ink, c, glyph_matrix) : CommonRect();
        const CommonRect on_page = PDF::TransformRectBBox(m_state.matrix, box);
        if (!character.ink && m_span.is_invisible)
            continue;
        if (!character.ink || !IsShown(on_page, clip) || (!hidden.empty() && hidden[i])) {
            CloseWord(style, color);
            m_follows_blank = !character.ink;
            continue;
        }
        if (spacing_parts_words)
            CloseWord(style, color);
        if (!m_word.box)
            m_word.origin = {glyph_matrix.m_h + c.x, glyph_matrix.m_v + c.y};
        m_word.last = c;
        const std::u16string joined = JoinAccent(character.text, on_page);
        AddMeaning(joined.empty() ? character.text : joined, character.rtl_count);
        m_word.box = UniteBoxes(m_word.box.value_or(box), box);
        m_word.glyph_height = std::max(m_word.glyph_height, glyph_scale * character.ink->Height());
        const auto& [left, bottom, right, top] = *character.ink;
        m_word.ink_bottom = std::min(m_word.ink_bottom, glyph_scale * (is_mirrored ? -top : bottom));
        m_word.ink_top = std::max(m_word.ink_top, glyph_scale * (is_mirrored ? -bottom : top));
    }
    CloseWord(style, color);
}

TextNodeReader::FontInfo& TextNodeReader::GetFont(const PDF::Font& font) {
    const auto [entry, is_new] = m_fonts.try_emplace(font.GetSerialNumber());
    FontInfo& info = entry->second;
    if (is_new) {
        const bool is_composite = font.GetType() == PDF::Font::e_Type0;
        if (const SDF::Obj* descriptor = (is_composite ? font.GetDescendant() : font).GetDescriptor()) {
            info.is_italic = descriptor->FindNumber("ItalicAngle") < 0;
            info.weight = descriptor->FindNumber("FontWeight");
        }
        info.box = m_resources.glyph_boxes.GetFontBox(font);
        info.has_few_boxes = font.GetType() != PDF::Font::e_Type3 && m_resources.glyph_boxes.GetBoxCount(font) <= 2;
        if (m_is_unseen) {
            info.box = GetUsualGlyph(font, 0);
            info.has_few_boxes = false;
        }
    }
    return info;
}

const TextNodeReader::Character& TextNodeReader::GetCharacter(FontInfo& font, const PDF::CharData& c) {
    const auto [entry, is_new] = font.characters.try_emplace(c.char_code);
    Character& character = entry->second;
    if (!is_new)
        return character;
    character.ink = FindInk(c.char_code);
    if (!character.ink)
        return character;
    char16_t units[10];
    int count = 0;
    bool is_known = m_state.font.MapToUnicode(c.char_code, units, std::size(units), count);
    std::u16string text(units, count);
    // Where the codes are UTF-16, the other half of a surrogate pair follows.
    if (!(Uni::IsSurrogate(c.char_code) && text[0] == c.char_code))
        text = Uni::ReplaceNonCharacters(text);
    // No control character has ink, and a sign without a character is still one to show.
    is_known = is_known && !(count == 1 && text[0] < ' ') && text.find(u'\uFFFD') == text.npos;
    character.text = ToPaintedOrder(text);
    if (!m_is_unseen)
        PDF::TellShownBracket(m_state.font, c.char_code, character.text);
    if (std::ranges::all_of(character.text, PDF::IsBlank) && m_state.font.GetWidth(c.char_code) == 0)
        character.text.clear();  // the half of a Thai vowel that the other half explains
    if (m_state.font_type != PDF::Font::e_Type3 && !m_is_unseen) {
        const auto used = m_resources.AddGlyph(m_state.font, c.char_code, static_cast<int>(c.bytes));
        if (!is_known)  // only the font that is written can show it
            character.text = used.record.cmap_code;
    }
    character.rtl_count = CountRightToLeft(character.text);
    return character;
}

std::optional<CommonRect> TextNodeReader::FindInk(uint32_t char_code) const {
    if (!m_is_unseen) {
        const auto ink = m_resources.glyph_boxes.GetGlyphUnitBox(m_state.font, char_code);
        if (ink || m_state.font.IsEmbedded())
            return ink;
    }
    char16_t units[10];
    int count = 0;
    if (!m_state.font.MapToUnicode(char_code, units, std::size(units), count) ||
        std::all_of(units, units + count, [](char16_t unit) { return unit < ' ' || PDF::IsBlank(unit); }))
        return std::nullopt;
    return GetUsualGlyph(m_state.font, char_code);
}

/// In text space: as wide as the glyph and its advance, as high as the glyphs of the font.
CommonRect TextNodeReader::MeasureGlyph(const FontInfo& font, const CommonRect& ink, const PDF::CharData& c,
                                        Common::Matrix2D glyph_matrix) const {
    glyph_matrix.Translate(c.x, c.y);
    CommonRect box = PDF::TransformRectBBox(glyph_matrix, {ink.x1, font.box.y1, ink.x2, font.box.y2});
    ExtendBoxByAdvance(c, m_state, box);
    if (font.has_few_boxes)
        if (const CommonRect metric = GetGlyphBox(c, m_state); metric.Height() > 2 * box.Height())
            return m_state.is_horizontal ? CutToLine(metric, box, c.y, m_state.font_size) : metric;
    return box;
}

/// TeX draws many accents as characters of their own, then steps back and draws the letter under them.
std::u16string TextNodeReader::JoinAccent(std::u16string_view letter, const CommonRect& box) {
    const Point middle{(box.x1 + box.x2) / 2, (box.y1 + box.y2) / 2};
    const std::optional<Accent> accent = std::exchange(m_accent, std::nullopt);
    if (letter.size() != 1)
        return {};
    if (ICU::JoinAccent(letter[0], u'o'))
        m_accent = {letter[0], middle};
    if (!accent)
        return {};
    const double angle = GetAngle(m_state.direction), width = std::abs(std::cos(angle)),
                 height = std::abs(std::sin(angle));
    const Point way = accent->middle - middle;
    const char16_t joined = ICU::JoinAccent(accent->unit, letter[0]);
    if (!joined ||
        std::abs(way.x) * width + std::abs(way.y) * height > (box.Width() * width + box.Height() * height) / 2)
        return {};

    if (!m_word.text.empty()) {
        if (m_word.text.back() != accent->unit)
            return {};  // its span gives it another meaning
        m_word.text.pop_back();
    } else {
        std::vector<TextNode>& words = m_page.text_nodes;
        if (words.empty() || !words.back().m_text.View().ends_with(accent->unit))
            return {};
        words.back().m_text = UString(words.back().m_text.View().substr(0, words.back().m_text.GetLength() - 1));
        if (words.back().m_text.Empty()) {
            m_follows_blank = words.back().m_follows_blank;
            words.pop_back();
        }
    }
    return {joined};
}

void TextNodeReader::AddMeaning(std::u16string_view text, uint32_t rtl_count) {
    if (m_span.text.empty() || m_span.is_invisible) {
        m_word.text += text;
        m_word.rtl_count += rtl_count;
    } else if (!std::exchange(m_is_span_told, true)) {
        if (m_span.text.size() == 1)
            PDF::TellShownBrackets(text, m_span.text);
        m_word.text += m_span.text;
        m_word.rtl_count += CountRightToLeft(m_span.text);
    }
}

void TextNodeReader::MeasureOverhang(const Word& word, TextNode& node) const {
    if (!m_state.is_horizontal || node.HasRightToLeft())
        return;
    CommonRect last(word.last.x, 0, word.last.x, 0);
    ExtendBoxByAdvance(word.last, m_state, last);
    const double scale = XScale(m_state.matrix);
    const auto measure = [&](double distance) {
        // More than that hangs over only where the font lies about its widths.
        return scale * distance < 0.3 * m_state.style.size ? std::max(0.0, scale * distance) : 0;
    };
    node.m_overhang_before = measure(word.origin.x - word.box->x1);
    node.m_overhang_behind = measure(word.box->x2 - last.x2);
}

/// Words of these scripts are painted in pieces: letter by letter, with vowel signs and tone marks between and over
/// them. Only the content tells their order, and their boxes don't tell where a word ends. `line_end` is where the
/// piece ends.
bool TextNodeReader::JoinPiece(const TextNode& piece, Point line_end) {
    const bool is_mark = HasOnlyMarks(piece), follows_mark = std::exchange(m_pen_is_at_mark, is_mark);
    const Point pen = std::exchange(m_pen, line_end);
    const std::optional<Point> before_marks = m_pen_before_marks;
    if (!is_mark)
        m_pen_before_marks.reset();
    if (m_page.text_nodes.empty() || piece.m_follows_blank)
        return false;
    TextNode& word = m_page.text_nodes.back();
    // The bar that stretches Arabic words isn't explained by its font, and says nothing.
    const bool is_bar = word.HasRightToLeft() && std::ranges::all_of(piece.m_text.View(), IsPrivate);
    if (!IsPaintedInPieces(word.m_text.View()) || !(is_bar || IsPaintedInPieces(piece.m_text.View())) ||
        !LookAlike(word, piece))
        return false;
    const double size = piece.m_style.m_font_size, step = Dot(piece.m_origin - pen, m_state.direction),
                 rise = std::abs(Cross(m_state.direction, piece.m_origin - pen));
    if (is_mark || follows_mark ? std::abs(step) > 1.2 * size || rise > size : !GoesOn(piece.m_origin - pen, size))
        return false;
    if (is_mark && !piece.m_text.Empty() && !follows_mark && word.HasRightToLeft() && step > 0.05 * size) {
        m_pen_before_marks = pen;  // from the right, marks come before their letter, which may begin the next word
        return false;
    }

    if (is_mark)  // what follows goes on behind the letter
        m_pen = Dot(line_end - pen, m_state.direction) > 0 ? line_end : pen;
    Append(word, piece, is_bar);
    if (before_marks && !is_mark && m_page.text_nodes.size() > 1 && GoesOn(piece.m_origin - *before_marks, size)) {
        const TextNode rest = std::move(word);
        m_page.text_nodes.pop_back();
        Append(m_page.text_nodes.back(), rest, false);
    }
    return true;
}

/// Whether a letter that stands so far behind another belongs to the same word.
bool TextNodeReader::GoesOn(Point way, double size) const {
    const double step = Dot(way, m_state.direction), rise = std::abs(Cross(m_state.direction, way));
    return step >= -0.3 * size && step <= 0.12 * size && rise <= 0.05 * size;
}

void TextNodeReader::Append(TextNode& word, const TextNode& piece, bool is_bar) const {
    if (HasOnlyMarks(word) && !HasOnlyMarks(piece))
        word.m_origin = piece.m_origin;
    if (!is_bar)
        word.m_text += piece.m_text;
    word.m_rtl_count += piece.m_rtl_count;
    PDF::QuadPoint quad = word.m_quad;  // of slanted letters, the box says little about the gaps between words
    PDF::UnionQuadAligned(quad, std::span(&piece.m_quad, 1), m_state.direction,
                          {piece.m_quad.p4.x - piece.m_quad.p1.x, piece.m_quad.p4.y - piece.m_quad.p1.y});
    word.SetQuad(quad);
    word.m_glyph_height = std::max(word.m_glyph_height, piece.m_glyph_height);
    word.m_ink_bottom = std::min(word.m_ink_bottom, piece.m_ink_bottom);
    word.m_ink_top = std::max(word.m_ink_top, piece.m_ink_top);
    word.m_overhang_behind = piece.m_overhang_behind;
}

void TextNodeReader::CloseWord(const TextStyle& style, const RegionColor& color) {
    const Word word = std::exchange(m_word, {});
    if (!word.box)
        return;
    const std::array<Point, 4> corners = GetCorners(*word.box, m_state);
    const CommonRect box = BoundingBox(corners);
    if (!std::isfinite(box.Width() + box.Height()) || box.Width() == 0)
        return;

    TextNode node(static_cast<uint32_t>(m_page.text_nodes.size()), {corners[0], corners[1], corners[2], corners[3]},
                  m_state.matrix, style);
    node.m_style.m_text_height = Length(corners[0] - corners[3]);
    // Bitmap fonts are free to call any size 1.
    if (const double height = node.m_style.m_text_height;
        m_state.font_type == PDF::Font::e_Type3 && (style.m_font_size < height / 2 || style.m_font_size > 4 * height))
        node.m_style.m_font_size = std::round(height);
    node.m_angle = GetAngle(m_state.direction);
    node.m_fill_color = color;
    node.m_text = UString(Uni::ReplaceNonCharacters(word.text));
    node.m_origin = m_state.matrix.Mult(word.origin);
    node.m_glyph_height = word.glyph_height;
    node.m_ink_bottom = word.ink_bottom;
    node.m_ink_top = word.ink_top;
    node.m_rtl_count = word.rtl_count;
    node.m_follows_blank = std::exchange(m_follows_blank, false);
    MeasureOverhang(word, node);
    m_page.char_count += node.m_text.GetLength();
    m_page.rtl_char_count += word.rtl_count;
    CommonRect last(word.last.x, word.last.y, word.last.x, word.last.y);
    ExtendBoxByAdvance(word.last, m_state, last);
    if (!JoinPiece(node, m_state.matrix.Mult(Point{m_state.is_horizontal ? last.x2 : last.x1, last.y1})))
        m_page.text_nodes.push_back(std::move(node));
}

}  // namespace vnx::DLA
