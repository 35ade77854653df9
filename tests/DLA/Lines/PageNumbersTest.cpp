#include <gtest/gtest.h>

#include "DLA/Lines/PageNumbers.h"

namespace vnx::DLA {
namespace {

struct Text {
    double x, y;
    const char16_t* text;
};

Grouping<TextSegment> MakePage(const std::vector<Text>& texts) {
    Grouping<TextSegment> lines;
    for (const auto& [x, y, text] : texts) {
        TextSegment line;
        line.m_text = text;
        line.m_id = Region::e_last_id;
        line.SetBBox({x, y, x + 5.0 * line.m_text.GetLength(), y + 10});
        lines.Add(line);
    }
    return lines;
}

TEST(PageNumbers, AreWhatDiffersByANumber) {
    // clang-format off
    const struct {
        const char* what;
        std::vector<Text> page, other;
        std::vector<uint32_t> numbers;
    } cases[] = {
        {"alone at the bottom",
         {{50, 700, u"Some text"}, {300, 30, u"7"}},
         {{50, 700, u"Other text"}, {300, 30, u"8"}},
         {1}},
        {"with a word beside it",
         {{50, 700, u"Text"}, {270, 30, u"Page"}, {300, 30, u"12"}},
         {{50, 600, u"Much"}, {270, 30, u"Page"}, {300, 30, u"13"}},
         {1, 2}},
        {"in a line",
         {{50, 750, u"The Book, 99"}, {50, 700, u"Text"}},
         {{50, 750, u"The Book, 100"}, {50, 600, u"Much"}},
         {0}},
        {"Roman", {{50, 700, u"Text"}, {300, 30, u"iv"}}, {{50, 600, u"Much"}, {300, 30, u"vi"}}, {1}},
        {"pages further apart", {{50, 700, u"Text"}, {300, 30, u"7"}}, {{50, 600, u"Much"}, {300, 30, u"10"}}, {}},
        {"the same number", {{50, 700, u"Text"}, {300, 30, u"7"}}, {{50, 600, u"Much"}, {300, 30, u"7"}}, {}},
        {"above a line that all pages have",
         {{50, 700, u"Text"}, {300, 30, u"7"}, {270, 18, u"Final report"}},
         {{50, 600, u"Much"}, {300, 30, u"8"}, {270, 18, u"Final report"}},
         {1}},
        {"in the middle of the page",
         {{50, 700, u"Text"}, {50, 400, u"7 of them"}, {50, 30, u"End"}},
         {{50, 600, u"Much"}, {50, 400, u"8 of them"}, {50, 30, u"End"}},
         {}},
        {"a number too long to read",
         {{50, 700, u"Text"}, {9, 30, u"99999999999999999999999"}},
         {{50, 600, u"Much"}, {9, 30, u"11111111111111111111111"}},
         {}},
        {"counting down", {{50, 700, u"Text"}, {300, 30, u"7"}}, {{50, 600, u"Much"}, {300, 30, u"6"}}, {}},
        {"the end of a table",
         {{50, 700, u"Text"}, {50, 30, u"7"}, {100, 30, u"a"}, {150, 30, u"b"}, {200, 30, u"c"}, {250, 30, u"d"}},
         {{50, 600, u"Much"}, {50, 30, u"8"}, {100, 30, u"e"}, {150, 30, u"f"}, {200, 30, u"g"}, {250, 30, u"h"}},
         {}},
        {"years above a table",
         {{50, 750, u"2019"}, {150, 750, u"2020"}, {50, 700, u"Text"}},
         {{50, 750, u"2019"}, {150, 750, u"2020"}, {50, 600, u"Much"}},
         {}},
        {"numbers at other heights", {{50, 700, u"Text"}, {50, 30, u"7"}}, {{50, 700, u"Text"}, {50, 680, u"8"}}, {}},
        {"an empty page", {}, {{300, 30, u"7"}}, {}},
    };
    // clang-format on
    const CommonRect page_box(0, 0, 600, 800);
    for (const auto& c : cases) {
        const std::vector<PageLine> lines = ListPageLines(MakePage(c.page)), other = ListPageLines(MakePage(c.other));
        const OtherPage next{other, page_box, true};
        EXPECT_EQ(FindPageNumbers(lines, std::span(&next, 1), page_box), c.numbers) << c.what;
        EXPECT_TRUE(FindPageNumbers(lines, {}, page_box).empty()) << c.what;
    }
}

TEST(RunningHeads, AreWhatAnEarlierPageHasToo) {
    // clang-format off
    const struct {
        const char* what;
        std::vector<Text> page, other;
        std::vector<uint32_t> heads;
    } cases[] = {
        {"a head and a foot",
         {{50, 750, u"The Book"}, {500, 750, u"7"}, {50, 700, u"Text"}, {50, 690, u"goes on"}, {50, 30, u"A. Holm"}},
         {{50, 750, u"The Book"}, {500, 750, u"6"}, {50, 700, u"Much"}, {50, 690, u"begins"}, {50, 30, u"A. Holm"}},
         {0, 4}},
        {"the head of a table",
         {{50, 750, u"Name"}, {200, 750, u"Amount"}, {50, 735, u"Anne"}, {200, 735, u"12"}, {50, 720, u"Ben"}},
         {{50, 750, u"Name"}, {200, 750, u"Amount"}, {50, 735, u"Cleo"}, {200, 735, u"99"}, {50, 720, u"Dan"}},
         {}},
        {"a form",
         {{50, 750, u"Order"}, {50, 700, u"Name"}, {50, 650, u"Street"}, {50, 600, u"Town"}, {90, 600, u"Bonn"}},
         {{50, 750, u"Order"}, {50, 700, u"Name"}, {50, 650, u"Street"}, {50, 600, u"Town"}, {90, 600, u"Köln"}},
         {}},
    };
    // clang-format on
    const CommonRect page_box(0, 0, 600, 800);
    for (const auto& c : cases) {
        const std::vector<PageLine> lines = ListPageLines(MakePage(c.page)), other = ListPageLines(MakePage(c.other));
        for (const bool is_later : {false, true}) {
            const OtherPage neighbour{other, page_box, is_later};
            const std::span others(&neighbour, 1);
            const std::vector<uint32_t> numbers = FindPageNumbers(lines, others, page_box);
            EXPECT_EQ(FindRunningHeads(lines, others, page_box, numbers), is_later ? std::vector<uint32_t>() : c.heads)
                << c.what;
        }
    }
}

}  // namespace
}  // namespace vnx::DLA
