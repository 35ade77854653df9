#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include "PDF/Text/Layout/Gutters.h"

namespace vnx::PDF {
namespace {

TEST(Gutters, AreFoundAtOnceAmongAHundredThousand) {
    constexpr int e_pairs = 150000, e_rows = 3;
    LinePiece prose{.line = nullptr, .x1 = 0, .x2 = 200, .baseline = 0, .size = 10, .first = u'a', .last = u'\0'};
    for (const std::string_view word : {"and", "this", "sentence", "goes", "on", "below"})
        for (const char& letter : word)
            prose.AddLetter(letter, &letter == word.data());

    std::vector<int> lines(e_pairs * e_rows);
    std::vector<LinePiece> pieces;
    for (const int& line : lines) {
        const auto row = static_cast<double>(&line - lines.data());
        for (const double x : {0, 230}) {  // each pair of columns further right than the last
            LinePiece& piece = pieces.emplace_back(prose);
            piece.line = &line;
            piece.baseline = -12 * row;
            piece.x1 += x + 1000 * std::floor(row / e_rows);
            piece.x2 += x + 1000 * std::floor(row / e_rows);
        }
    }
    EXPECT_TRUE(FindGutters(pieces));
    EXPECT_EQ(std::ranges::count_if(pieces, &LinePiece::is_cut), e_pairs * e_rows);
}

}  // namespace
}  // namespace vnx::PDF
