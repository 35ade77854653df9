#pragma once

#include <cmath>
#include <cstddef>
#include <vector>

namespace vnx::PDF {

/// A stretch of a line that no wide blank parts.
struct LinePiece {
    void AddLetter(char16_t letter, bool starts_word);
    double GetWidth() const { return x2 - x1; }
    double GetFirstWordWidth() const { return GetWidth() * first_word / letters; }
    /// At a comma, or a short word such as "der" or "of".
    bool EndsWithinSentence() const;
    bool Crosses(double x) const { return x1 < x && x2 > x; }
    bool BeginsLike(const LinePiece& other) const {
        return std::abs(x1 - other.x1) < 0.1 * other.size && std::abs(size - other.size) < 0.2 * other.size;
    }

    const void* line;  ///< what it is a piece of
    double x1, x2;
    double baseline, size;  ///< of the line
    char16_t first, last;
    size_t letters = 0, words = 0;
    size_t first_word = 0, last_word = 0;  ///< their letters
    char16_t last_word_first = u'\0';
    size_t capitalized = 0;         ///< the words behind the first one that begin with a capital
    bool has_sentence_end = false;  ///< with another sentence behind it
    size_t end = 0;                 ///< the index of the run behind it
    size_t place = 0;               ///< among all from the top
    bool is_cut = false;            ///< off the next piece of its line
};

/// Finds the pieces behind which a column of prose ends and another begins on the same line, and marks them as cut. The
/// pieces of a line follow each other. False where no line runs across columns.
bool FindGutters(std::vector<LinePiece>& pieces);

}  // namespace vnx::PDF
