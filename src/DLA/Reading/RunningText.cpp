#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "DLA/Geometry.h"
#include "DLA/Reading/PageElements.h"
#include "DLA/TextKinds.h"

namespace vnx::DLA {
namespace {

/// Words that follow each other on a line, with blanks at most between them.
struct Line {
    CommonRect box;
    size_t first_word, end_word;
    size_t letter_count = 0;
    int line_count = 1;  ///< with those above it that belong to the same text
};

std::vector<Line> ListLines(std::span<const TextNode> words) {
    constexpr double e_widest_blank = 0.75;  // of the font's size
    std::vector<Line> lines;
    for (size_t i = 0; i < words.size(); ++i) {
        const TextNode& word = words[i];
        const double em = word.m_style.m_font_size;
        if (i == 0 || word.GetBaselineDistance(words[i - 1]) > 0.2 * em ||
            !BoxesTouch(Grown(words[i - 1].m_bbox, e_widest_blank * em), word.m_bbox))
            lines.push_back({word.m_bbox, i, i});
        Line& line = lines.back();
        line.box = UniteBoxes(line.box, word.m_bbox);
        line.end_word = i + 1;
        line.letter_count += static_cast<size_t>(std::ranges::count_if(word.m_text.View(), IsLetter));
    }
    return lines;
}

}  // namespace

TextType FindUsualType(std::span<const TextNode> words, const std::vector<char>& counts) {
    std::map<TextType, size_t> lengths;
    for (size_t i = 0; i < words.size(); ++i)
        if (counts.empty() || counts[i])
            lengths[TextType(words[i])] += words[i].m_text.GetLength();
    const auto usual = std::ranges::max_element(lengths, {}, [](const auto& entry) { return entry.second; });
    return usual == lengths.end() ? TextType() : usual->first;
}

bool IsRunningText(std::span<const TextNode> words) {
    constexpr size_t e_long_line = 24;
    return std::ranges::count_if(ListLines(words), [](const Line& line) { return line.letter_count >= e_long_line; }) >
           2;
}

std::vector<char> FindRunningText(std::span<const TextNode> words) {
    constexpr size_t e_letters_of_heading = 5, e_letters_of_line = 10, e_letters_of_text = 40;
    const TextType usual = FindUsualType(words);
    std::vector<char> is_text(words.size());
    const auto mark = [&](const Line& line) {
        std::fill(is_text.begin() + line.first_word, is_text.begin() + line.end_word, true);
    };
    std::optional<Line> last;
    for (Line& line : ListLines(words)) {
        const TextNode& word = words[line.first_word];
        const double size = word.m_style.m_font_size;
        if (size > 2 * usual.size && line.letter_count >= e_letters_of_heading)
            mark(line);
        if (size < 0.75 * usual.size || line.letter_count < e_letters_of_line)
            continue;
        const bool goes_on = last && BoxesTouch(Grown(last->box, size), line.box) &&
                             word.GetBaselineDistance(words[last->end_word - 1]) > 0.5 * size;
        if (goes_on) {
            line.first_word = last->first_word;
            line.letter_count += last->letter_count;
            line.line_count += last->line_count;
        }
        if (line.letter_count >= e_letters_of_text && (line.line_count > 2 || TextType(word) == usual)) {
            mark(line);
            line.first_word = line.end_word;
        }
        last = line;
    }
    return is_text;
}

}  // namespace vnx::DLA
