#include "PDF/Annots/TextInBox.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "Common/Unicode.h"
#include "PDF/Font/TextCodes.h"
#include "icu/BIDIwrap.h"
#include "icu/LineBreaks.h"

namespace vnx::PDF::Annots {
namespace {

using Text = std::u16string_view;

constexpr Text e_line_breaks = u"\r\n";

bool IsLineBreak(char16_t unit) { return unit == '\r' || unit == '\n'; }

bool IsSeparator(char16_t unit) {
    return unit == ',' || unit == '.' || unit == 0xFF0C || unit == 0xFF0E || Common::IsUnicodeSpace(unit);
}

/// Up to the end of the character at `index`, where CR LF counts as one.
size_t GetEndOf(Text text, size_t index) { return index + (text.substr(index).starts_with(e_line_breaks) ? 2 : 1); }

/// A word takes the separator that ends it, and one blank after that. Further separators are a word of their own.
size_t GetWordLength(Text text) {
    if (IsSeparator(text[0])) {
        const auto end = std::ranges::find_if(text, [](char16_t c) { return !IsSeparator(c) || IsLineBreak(c); });
        const size_t length = end - text.begin();
        return end != text.end() && IsLineBreak(*end) ? GetEndOf(text, length) : length;
    }
    size_t last = std::ranges::find_if(text, IsSeparator) - text.begin();
    if (last + 1 < text.size() && !IsLineBreak(text[last]) && Common::IsUnicodeSpace(text[last + 1]))
        ++last;
    return last < text.size() ? GetEndOf(text, last) : last;
}

Text WithoutLineBreak(Text line) { return line.substr(0, line.find_last_not_of(e_line_breaks) + 1); }

/// The box as the text sees it.
class LineSetter {
public:
    LineSetter(const TextBox& box, const Font& font, double size) : m_box(box), m_font(font), m_size(size) {
        if (box.orientation == Page::e_90 || box.orientation == Page::e_270)
            std::swap(m_width, m_height);
    }

    /// A box around a letter or two may be no wider than they are.
    bool IsTooNarrowFor(const UString& text) const {
        constexpr double e_rounding = 1.01;
        return !(m_size / 2 <= GetUsableWidth()) &&
               !(MeasureTextBlock(m_font, m_size, text).Width() <= e_rounding * m_width);
    }
    double GetLineHeight() const { return m_size < 1 ? 1 : e_line_pitch * m_size; }
    /// A last line may lack a tenth of its height.
    bool HasRoomForLine(size_t number) const { return m_height / GetLineHeight() > number - 0.1; }

    /// Takes as many words as fit between the margins, and one in any case. A line that needn't be broken may use the
    /// margins too.
    Text TakeLine(Text& text) const {
        constexpr double e_least_width = 0.001;
        size_t length = 0, length_between_margins = 0;
        for (double width = 0; length < text.size() && (length == 0 || !IsLineBreak(text[length - 1]));) {
            const Text word = text.substr(length, GetWordLength(text.substr(length)));
            const double word_width = MeasureText(m_font, m_size, WithoutLineBreak(word));
            if (width + word_width > m_width) {
                if (const size_t part = FitPartOf(word, GetUsableWidth() - width); part > 0) {
                    length += part;
                    break;
                }
                if (width > e_least_width) {
                    length = length_between_margins;
                    break;
                }
            }
            if (width <= e_least_width || width + word_width <= GetUsableWidth())
                length_between_margins = length + word.size();
            width += word_width;
            length += word.size();
        }
        const Text line = text.substr(0, length);
        text.remove_prefix(length);
        return WithoutLineBreak(line);
    }

    /// How far all lines move up, so that the box doesn't cut off what the last one has below its baseline.
    double GetLift(size_t line_count) const {
        constexpr double e_depth = 0.2, e_max_lift = 0.3;
        const double lowest = (e_line_pitch * line_count + e_depth) * m_size;
        return std::max(0., std::min(lowest - m_height, e_max_lift * m_size));
    }

    /// `down`: from the top of the box to the baseline.
    Common::Matrix2D GetTextMatrix(Text line, double down) const {
        const double along = GetIndent(MeasureText(m_font, m_size, line));
        const CommonRect& rect = m_box.rect;
        switch (m_box.orientation) {
            case Page::e_90:
                return {0, 1, -1, 0, rect.x1 + down, rect.y1 + along};
            case Page::e_180:
                return {-1, 0, 0, -1, rect.x2 - along, rect.y1 + down};
            case Page::e_270:
                return {0, -1, 1, 0, rect.x2 - down, rect.y2 - along};
            default:
                return {1, 0, 0, 1, rect.x1 + along, rect.y2 - down};
        }
    }

private:
    /// How much of a word that may be broken fits into the room: none, as a rule.
    size_t FitPartOf(Text word, double room) const {
        const std::vector<size_t> breaks = ICU::FindLineBreaks(word);
        const auto is_too_wide = [&](size_t end) { return MeasureText(m_font, m_size, word.substr(0, end)) > room; };
        const auto end = std::ranges::partition_point(breaks, std::not_fn(is_too_wide));
        return end == breaks.begin() ? 0 : end[-1];
    }

    double GetMargin() const { return m_size / 5; }
    double GetUsableWidth() const { return m_width - 2 * GetMargin(); }

    double GetIndent(double line_width) const {
        const double spare = m_width - line_width, margin = spare < 0 ? GetMargin() : std::min(GetMargin(), spare / 2);
        const double indents[] = {0, spare / 2, spare - margin};
        return m_box.quadding >= 0 && m_box.quadding <= 2 ? std::max(indents[m_box.quadding], margin) : 0;
    }

    const TextBox& m_box;
    const Font& m_font;
    double m_size;
    double m_width = m_box.rect.Width(), m_height = m_box.rect.Height();
};

}  // namespace

std::vector<Text> SplitTextIntoWords(Text text) {
    std::vector<Text> words;
    for (; !text.empty(); text.remove_prefix(words.back().size()))
        words.push_back(text.substr(0, GetWordLength(text)));
    return words;
}

std::vector<Text> SplitTextIntoLines(Text text) {
    std::vector<Text> lines;
    for (size_t end; (end = text.find_first_of(e_line_breaks)) != text.npos; text.remove_prefix(GetEndOf(text, end)))
        lines.push_back(text.substr(0, end));
    lines.push_back(text);
    return lines;
}

CommonRect MeasureTextBlock(const Font& font, double size, const UString& text) {
    CommonRect block;
    for (const Text line : SplitTextIntoLines(text.View())) {
        block.x2 = std::max(block.x2, std::abs(MeasureText(font, size, line)));
        block.y2 += e_line_pitch * size;
    }
    return block;
}

double FitCaptionSize(const UString& text, const Font& font, const CommonRect& frame, bool is_sideways) {
    const CommonRect unit = MeasureTextBlock(font, 1, text);
    const double along = is_sideways ? frame.Height() : frame.Width();
    const double across = is_sideways ? frame.Width() : frame.Height();
    double size = 0.99 * frame.Height();
    do
        size *= 0.95;
    while (std::isnormal(size) && (size * unit.Width() > 0.9 * along || size * unit.Height() > 0.9 * across));
    return size;
}

UString LayoutTextInBox(const TextBox& box, const UString& text, const Font& font, double size, ElementBuilder& builder,
                        ElementWriter* writer, CommonRect* space_left) {
    const LineSetter setter(box, font, size);
    if (setter.IsTooNarrowFor(text))
        return text;

    Text rest = text.View();
    std::vector<Text> lines;
    while (!rest.empty() && setter.HasRoomForLine(lines.size() + 1))
        lines.push_back(setter.TakeLine(rest));

    double down = -setter.GetLift(lines.size());
    const bool begins_on_left = box.quadding == 0 && std::ranges::none_of(text.View(), ICU::IsRightToLeft);
    for (Text line : lines) {
        if (!begins_on_left)
            line = WithoutTrailingBlanks(line);
        down += e_line_pitch * size;
        if (writer && !line.empty()) {
            Element* run =
                builder.CreateTextRun(EncodeText(font, ToPaintedOrder(line, text.View()).View()), font, size);
            run->SetTextMatrix(setter.GetTextMatrix(line, down));
            writer->WriteElement(run);
        }
    }
    if (space_left) {
        *space_left = box.rect;
        space_left->y2 = std::max(box.rect.y1, box.rect.y2 - (lines.size() + 1) * setter.GetLineHeight());
    }
    return UString(rest);
}

double FindFittingFontSize(const TextBox& box, const UString& text, const Font& font, double max_size) {
    ElementBuilder builder;
    for (const double size : {28, 26, 24, 22, 20, 18, 16, 14, 12, 11, 10, 9})
        if (size <= max_size && LayoutTextInBox(box, text, font, size, builder, nullptr).Empty())
            return size;
    return 8;
}

}  // namespace vnx::PDF::Annots
