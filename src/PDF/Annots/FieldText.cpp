#include "PDF/Annots/FieldText.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "Common/ByteSpan.h"
#include "Common/Unicode.h"
#include "PDF/Annots/ListBox.h"
#include "PDF/Annots/TextInBox.h"
#include "PDF/Font/TextCodes.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"
#include "PDF/Utility/ObjReading.h"
#include "icu/BIDIwrap.h"
#include "icu/LineBreaks.h"
#include "icu/TextFolding.h"

namespace vnx::PDF::Annots {
namespace {

using Text = std::u16string_view;

/// Of a longer value only the beginning is set: a page of small print holds half as much.
constexpr size_t e_max_shown_length = 32'767;
/// Text whose size is left to us takes this share of the box's height, and shrinks down to this size.
constexpr double e_filled_height = 0.85, e_least_size = 4;

UString ReadShownText(const Field& field) {
    const SDF::Obj* value = field.GetValue();
    UString text = TextOf(value);
    if (value && value->IsStream())
        text = UString(Common::AsText(ReadBytes(*value, 2 * e_max_shown_length)), UString::e_pdftext);
    else if (!text.Empty() && !field.GetFlag(Field::e_multiselect))
        text = FindDisplayText(field, text);

    const Text shown = text.View().substr(0, e_max_shown_length);
    return field.GetFlag(Field::e_password) ? UString(std::u16string(shown.size(), u'*')) : UString(shown);
}

/// The share of a line's spare room that lies to its left.
double ReadAlignment(const Field& field) {
    const SDF::Obj* quadding = acroforms::FindInFieldOrForm(field, "Q");
    const int justification = quadding && quadding->IsNumber() ? quadding->GetInt() : 0;
    return justification == Field::e_centered ? 0.5 : justification == Field::e_right_justified ? 1 : 0;
}

/// A letter with its marks is one, and so is a pair of surrogates.
std::vector<Text> SplitIntoCharacters(Text text) {
    const auto goes_on = [](char16_t unit) {
        // Those of Hebrew and Arabic stand before their letters where text is in painted order.
        const bool is_mark = ICU::IsMark(unit) && !ICU::IsRightToLeft(unit);
        return is_mark || Uni::IsLowSurrogate(unit) || ICU::IsInvisible(unit);
    };
    std::vector<Text> characters;
    for (size_t length; !text.empty(); text.remove_prefix(length)) {
        length = std::find_if_not(text.begin() + 1, text.end(), goes_on) - text.begin();
        characters.push_back(text.substr(0, length));
    }
    return characters;
}

// ---- One line

double FitLineSize(const Typesetter& setter, Text text) {
    const double spacing = setter.Measure(text, 0), width_per_size = setter.Measure(text, 1) - spacing;
    double size = e_filled_height * setter.GetBox().height;
    for (int i = 0; i < 200 && size > e_least_size; ++i, size *= 0.95)
        if (size * width_per_size + spacing <= 0.95 * setter.GetBox().width)
            break;
    return size;
}

double GetBaseline(const Typesetter& setter) {
    const double size = setter.GetSize(), height = setter.GetBox().height;
    const double descent = std::abs(setter.GetFont().GetDescent()) / 1000 * size;
    const double centred = (height - size) / 2 + 1.5;
    if (size > height)
        return centred + descent;
    // The box cuts off what hangs below it: the tail of a "g" in a high field, for example. Some fonts exaggerate.
    return std::max(centred, std::min(descent, 0.25 * size));
}

/// Text that isn't aligned to the left fills the last cells.
void WriteCombText(Typesetter& setter, Text text, int cell_count, double alignment) {
    std::vector<Text> characters = SplitIntoCharacters(text);
    if (std::ssize(characters) > cell_count)
        text = text.substr(0, characters[cell_count].data() - text.data());
    const UString painted = ICU::TransformBidi(UString(text), BeginsOnRight(text));
    characters = SplitIntoCharacters(painted.View());

    const double cell_width = setter.GetBox().width / cell_count, baseline = GetBaseline(setter);
    const size_t first_cell = alignment > 0 ? cell_count - characters.size() : 0;
    for (size_t i = 0; i < characters.size(); ++i)
        setter.WriteLine(characters[i], (first_cell + i + 0.5) * cell_width - setter.Measure(characters[i]) / 2,
                         baseline);
}

void WriteSingleLine(Typesetter& setter, Text text, int comb_cells, double alignment) {
    const FieldBox& box = setter.GetBox();
    if (setter.GetSize() == 0)
        setter.SetSize(FitLineSize(setter, text));
    setter.BeginText();
    if (comb_cells > 0)
        WriteCombText(setter, text, comb_cells, alignment);
    else
        setter.WriteLine(text, box.border + alignment * (box.width - 2 * box.border - setter.Measure(text)),
                         GetBaseline(setter));
    setter.EndText();
}

// ---- Several lines

/// Cuts off the word at the start, with the blanks that follow it.
Text TakeWord(Text& text) {
    const Text word = text.substr(0, text.find_first_not_of(u' ', text.find(u' ')));
    text.remove_prefix(word.size());
    return word;
}

/// Where its language lets a line end. Most words stay whole.
std::vector<Text> SplitWord(Text word) {
    std::vector<size_t> ends = ICU::FindLineBreaks(word);
    ends.push_back(word.size());
    std::vector<Text> pieces;
    for (size_t start = 0; const size_t end : ends)
        pieces.push_back(word.substr(std::exchange(start, end), end - start));
    return pieces;
}

/// Appends one line at least. A word that is wider than a line is broken anywhere. Blanks may stand beyond the end.
void WrapParagraph(const Typesetter& setter, Text paragraph, double line_width, std::vector<Text>& lines) {
    double width = 0;
    lines.push_back(paragraph.substr(0, 0));
    const double blank_width = setter.Measure(u" ");
    const auto get_width_of_blanks = [&](Text piece) {
        return (piece.size() - WithoutTrailingBlanks(piece).size()) * blank_width;
    };
    const auto add = [&](Text piece, double piece_width) {
        if (width + piece_width - get_width_of_blanks(piece) > line_width && !lines.back().empty()) {
            lines.push_back(piece.substr(0, 0));
            width = 0;
        }
        lines.back() = Text(lines.back().data(), lines.back().size() + piece.size());
        width += piece_width;
    };
    while (!paragraph.empty()) {
        for (const Text word : SplitWord(TakeWord(paragraph))) {
            if (const double word_width = setter.Measure(word); word_width - get_width_of_blanks(word) <= line_width)
                add(word, word_width);
            else
                for (const Text character : SplitIntoCharacters(word))
                    add(character, setter.Measure(character));
        }
    }
}

std::vector<Text> WrapLines(const Typesetter& setter, Text text, double line_width) {
    std::vector<Text> lines;
    for (const Text paragraph : SplitTextIntoLines(text))
        WrapParagraph(setter, paragraph, line_width, lines);
    if (lines.back().empty())
        lines.pop_back();
    return lines;
}

void FitLinesSize(Typesetter& setter, Text text, double line_width) {
    constexpr double e_largest_size = 12;
    const double target = e_filled_height * setter.GetBox().height;
    double low = 0, high = target;
    for (int i = 0; i < 100 && high - low > 0.1 && low < e_largest_size; ++i) {
        const double size = (low + high) / 2;
        setter.SetSize(size);
        const double spare = target - WrapLines(setter, text, line_width).size() * e_line_pitch * size;
        if (std::abs(spare) < 1)
            break;
        (spare > 0 ? low : high) = size;
    }
    setter.SetSize(std::clamp(setter.GetSize(), e_least_size, e_largest_size));
}

double GetFirstBaseline(double height, double size, const std::vector<Text>& lines) {
    // The dots of "Ü" are higher than any letter without marks, and so are ideographs.
    const auto is_tall = [](char16_t unit) { return unit >= 0xC0; };
    if (lines.size() > 1)
        return height - (std::ranges::any_of(lines[0], is_tall) ? 0.95 : 0.8) * size;
    const double below = height - (e_line_pitch * size > height ? 0.8 * height : e_line_pitch * size);
    return below > 3 ? below - 1.5 : below;
}

void WriteWrappedLines(Typesetter& setter, Text text, double alignment) {
    const FieldBox& box = setter.GetBox();
    const bool is_automatic = setter.GetSize() == 0;
    const double left = box.border + (alignment == 0 ? 2 : 0), line_width = box.width - box.border - left;
    if (is_automatic)
        FitLinesSize(setter, text, line_width);
    const double advance =
        is_automatic || setter.GetLeading() == 0 ? e_line_pitch * setter.GetSize() : setter.GetLeading();

    const std::vector<Text> lines = WrapLines(setter, text, line_width);
    double baseline = GetFirstBaseline(box.height, setter.GetSize(), lines);
    const bool begins_on_left = alignment == 0 && std::ranges::none_of(text, ICU::IsRightToLeft);
    setter.BeginText();
    for (Text line : lines) {
        if (!begins_on_left)
            line = WithoutTrailingBlanks(line);
        setter.WriteLineOf(text, line, left + alignment * (line_width - setter.Measure(line)), baseline);
        baseline -= advance;
    }
    setter.EndText();
}

}  // namespace

void WriteFieldText(const Field& widget, const FieldCanvas& canvas) {
    if (widget.GetType() == Field::e_choice && !widget.GetFlag(Field::e_combo))
        return WriteListBox(widget, canvas);
    const UString text = ReadShownText(widget);
    if (text.Empty())
        return;

    Typesetter setter(widget, text, canvas);
    const bool is_comb = widget.GetFlag(Field::e_comb) && !widget.GetFlag(Field::e_password);
    if (widget.GetFlag(Field::e_multiline))
        WriteWrappedLines(setter, text.View(), ReadAlignment(widget));
    else
        WriteSingleLine(setter, text.View(), is_comb ? widget.GetMaxLen() : 0, ReadAlignment(widget));
}

}  // namespace vnx::PDF::Annots
