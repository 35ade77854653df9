#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "DLA/Graph.h"
#include "DLA/RowSplitter.h"
#include "DLA/TextKinds.h"

namespace vnx::DLA {
namespace {

TextNode MakeWord(uint32_t id, const CommonRect& box, const char16_t* text) {
    TextNode word(id, PDF::QuadPoint(box), {}, {.m_font_size = 10, .m_font_weight = 400, .m_text_height = 10});
    word.m_text = text;
    return word;
}

/// Words on one line, ten high, five wide for each character.
struct Line {
    Line(std::initializer_list<std::pair<double, const char16_t*>> words) {
        for (const auto& [x, text] : words) {
            const double width = 5.0 * static_cast<double>(std::u16string_view(text).size());
            nodes.push_back(MakeWord(static_cast<uint32_t>(nodes.size()), {x, 0, x + width, 10}, text));
        }
        for (TextNode& node : nodes)
            if (segment.m_children.empty())
                segment = TextSegment(node);
            else
                segment.Merge(TextSegment(node), false);
    }

    std::deque<TextNode> nodes;
    TextSegment segment;
};

TEST(Paragraph, BeginsOnTheRightWhereItsLinesDo) {
    for (const bool is_rtl : {false, true}) {
        // Two words of a justified line stand apart, above a third.
        std::deque<TextNode> words{MakeWord(0, {0, 20, 20, 30}, u"left"), MakeWord(1, {80, 20, 105, 30}, u"right"),
                                   MakeWord(2, {0, 0, 25, 10}, u"below")};
        std::deque<TextSegment> lines;
        TextLineGroup group;
        for (TextNode& word : words) {
            word.m_rtl_count = is_rtl ? word.m_text.GetLength() : 0;
            group.m_children.push_back(&lines.emplace_back(word));
        }
        std::string text;
        for (const TextSegment* line : Paragraph(group).m_children)
            text += line->m_text.ConvertToUtf8() + " ";
        EXPECT_EQ(text, is_rtl ? "right left below " : "left right below ");
    }
}

TEST(TextSegment, KeepsItsBlanksWhenSplit) {
    const Line line{
        {0,   u"Total"},
        {30,  u"ass"  },
        {45,  u"ets"  },
        {200, u"12"   },
        {215, u"kg"   }
    };
    EXPECT_EQ(line.segment.m_text, UString(u"Total assets 12 kg"));
    TextSegment left, right;
    double gap = 0;
    ASSERT_TRUE(line.segment.SplitAtGap(left, right, 80, 190, &gap));
    EXPECT_EQ(gap, 140);
    EXPECT_EQ(left.m_text, UString(u"Total assets"));
    EXPECT_EQ(right.m_text, UString(u"12 kg"));
    EXPECT_EQ(left.m_kind, Region::e_text);

    EXPECT_FALSE(line.segment.SplitAt(left, right, 32)) << "in the middle of a word";
    ASSERT_TRUE(line.segment.SplitAt(left, right, 60));
    EXPECT_EQ(left.m_text, UString(u"Total assets"));
    EXPECT_FALSE(Line({
                          {0,  u"one"  },
                          {20, u"two"  },
                          {40, u"three"}
    })
                     .segment.SplitAtGap(left, right, 16, 39))
        << "no gap stands out";
}

TEST(Grouping, WalksFromTheNewestAndMayChangeMeanwhile) {
    Grouping<TextNode> words;
    for (int i = 0; i < 3; ++i)
        words.Add(MakeWord(5, {}, u""));
    std::vector<uint32_t> ids;
    for (TextNode& word : words) {
        ids.push_back(word.m_id);
        words.Add(MakeWord(Region::e_last_id, {}, u""));
        if (word.m_id == 3)
            words.EraseById(2);
    }
    EXPECT_EQ(ids, (std::vector<uint32_t>{3, 5}));
    EXPECT_EQ(words.FindById(2), nullptr);
    EXPECT_EQ(words.FindById(7)->m_id, 7u);
    EXPECT_EQ(words.size(), 4u);
}

/// What `FindNeighbours` says, by looking at all pairs.
std::array<std::vector<uint32_t>, 4> FindSlowly(const std::vector<CommonRect>& boxes, uint32_t self) {
    std::array<std::vector<std::pair<double, uint32_t>>, 4> found;
    const CommonRect& box = boxes[self];
    for (uint32_t i = 0; i < boxes.size(); ++i) {
        const double shared_x = -GapX(box, boxes[i]), shared_y = -GapY(box, boxes[i]);
        const bool beside = shared_y >= 0 && (shared_x < 0 || shared_y > shared_x);
        const bool stacked = shared_x >= 0 && (shared_y < 0 || shared_x > shared_y);
        const double distance = RectDistance(box, boxes[i]);
        if (beside && box.x1 > boxes[i].x1)
            found[e_left].emplace_back(distance, i);
        else if (beside && boxes[i].x2 > box.x2)
            found[e_right].emplace_back(distance, i);
        else if (stacked && box.y1 > boxes[i].y1)
            found[e_below].emplace_back(distance, i);
        else if (stacked && boxes[i].y2 > box.y2)
            found[e_above].emplace_back(distance, i);
    }
    std::array<std::vector<uint32_t>, 4> nearest;
    for (size_t side = 0; side < 4; ++side) {
        const double best = found[side].empty() ? 0 : std::ranges::min(found[side]).first;
        for (const auto& [distance, i] : found[side])
            if (distance <= best + 0.0001 && nearest[side].size() < 10)
                nearest[side].push_back(i);
    }
    return nearest;
}

TEST(Graph, FindsTheNearestOnEachSide) {
    std::mt19937 random(1);
    const auto draw = [&](int below) { return static_cast<double>(random() % static_cast<unsigned>(below)); };
    std::vector<CommonRect> boxes;
    for (int i = 0; i < 900; ++i) {
        const double x = draw(600), y = draw(800), size = i % 50 ? 30 : 400;
        boxes.emplace_back(x, y, x + draw(static_cast<int>(size)), y + draw(static_cast<int>(size) / 2));
    }
    uint32_t count = 0;
    FindNeighbours(boxes, [&](uint32_t i, const NearestBoxes& nearest) {
        EXPECT_EQ(nearest, FindSlowly(boxes, i)) << i;
        ++count;
    });
    EXPECT_EQ(count, boxes.size());
}

TEST(RowSplitter, OpensARowWhereOneBeginsAbove) {
    const struct {
        const char* what;
        std::vector<CommonRect> boxes;
        std::vector<size_t> row_sizes;
    } cases[] = {
        {"words of one height", {{0, 0, 10, 10}, {20, 1, 30, 11}},                   {2}   },
        {"two lines",           {{0, 0, 10, 10}, {0, 12, 10, 22}, {20, 12, 30, 22}}, {1, 2}},
        {"a tall bullet",       {{0, 0, 5, 10}, {7, 4, 9, 9.5}, {12, 4, 20, 9.5}},   {3}   },
        {"nothing",             {},                                                  {}    },
    };
    for (const auto& c : cases) {
        std::deque<Region> regions;
        std::vector<Region*> members;
        for (const CommonRect& box : c.boxes)
            members.push_back(&regions.emplace_back(0, Region::e_text, box));
        std::vector<size_t> row_sizes;
        for (const auto& row : SplitIntoLines(members))
            row_sizes.push_back(row.size());
        EXPECT_EQ(row_sizes, c.row_sizes) << c.what;
    }
}

TEST(TextKinds, TellNumbersFromWords) {
    const struct {
        const char16_t* text;
        bool is_loose, is_strict;
    } cases[] = {
        {u"1.234.567", true,  true },
        {u"1.2345.6",  false, false},
        {u"12/5/14",   false, false},
        {u"-",         true,  true },
        {u"- -",       false, false},
        {u"abc",       false, false},
        {u"12'",       true,  false},
        {u"2015",      false, false},
        {u"ab",        true,  false},
        {u"$ 12",      true,  true },
    };
    for (const auto& c : cases) {
        const Line line{
            {0, c.text}
        };
        const std::string what = UString(c.text).ConvertToUtf8();
        EXPECT_EQ(IsNumericText(line.segment, false), c.is_loose) << what;
        EXPECT_EQ(IsNumericText(line.segment, true), c.is_strict) << what;
    }
}

}  // namespace
}  // namespace vnx::DLA
