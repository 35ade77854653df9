/*
 * Places boxes with fixed and with growing sizes, alone, around a paragraph and within a line of
 * text. It reads the resulting shape or the texts that come out of Place. Sizes set through
 * SetWidth and SetHeight are in points, while the margins, paddings and shapes are in units of
 * 1/40 point.
 */
#include "Layout/PlacementTest.h"
#include "Layout/SimpleBox.h"
#include "Support/Expect.h"

namespace vnx::Layout {
namespace {

struct SimpleBoxTest : PlacementTest {
    SimpleBox m_box{m_document};
    BoxSettings& m_settings = m_box.GetSettings();
};

TEST_F(SimpleBoxTest, HoldsOneChild) {
    m_box.AddChild(MakeParagraph("a"));
    EXPECT_FAILS(m_box.AddChild(MakeParagraph("b")), "A box can only have one child");
}

// An empty box draws nothing but still takes its room: 20 by 10 points are 800 by 400 units.
TEST_F(SimpleBoxTest, TakesItsSize) {
    m_box.SetWidth(20);
    m_box.SetHeight(10);
    m_settings.margin[eLeftDir] = 5;
    EXPECT_EQ(Place(m_box), "");
    EXPECT_EQ(m_shape, (DirExtents{
                           {0, 400, 800, 0},
                           {5, 0,   0,   0}
    }));

    // Index 0 is the width and index 1 the height. The width now fills the region less the left
    // margin of 5, and the height follows the two lines plus the padding of 7, although both sizes
    // are still set.
    m_settings.scalability[0] = BoxExpandToFill;
    m_settings.scalability[1] = BoxExpandToContents;
    m_settings.padding[eDownDir] = 7;
    m_box.AddChild(MakeParagraph("a\nb"));
    EXPECT_EQ(Place(m_box), "0,0 a|0,1 b");
    EXPECT_EQ(m_shape.extent[eRightDir], 10 * e_char_width - 5);
    EXPECT_EQ(m_shape.extent[eUpDir], 2 * e_line_height + 7);
}

// The box has room for five characters and two lines, so the third line of its paragraph moves
// into another region.
TEST_F(SimpleBoxTest, ContinuesWithItsChild) {
    m_box.SetWidth(ToPoints(5 * e_char_width));
    m_box.SetHeight(20);
    m_box.AddChild(MakeParagraph("1234 567 89"));
    EXPECT_EQ(Place(m_box), "0,0 1234|0,1 567/0,0 89");
}

// The height comes from the line around the box, not from the box itself, so the border can be
// drawn only once the line is complete. The lower edge lies 4 points below the base line, at 160,
// and starts at the right end of the box: one character plus 800.
TEST_F(SimpleBoxTest, GrowsToTheHeightOfItsLine) {
    m_style.SetLineHeightAtLeast(20);  // 16 above the base line, 4 below
    SimpleParagraph& paragraph = MakeParagraph("a");
    paragraph.AddChild(m_box);
    m_box.SetWidth(20);
    m_settings.scalability[1] = BoxExpandToNeighbours;
    m_box.GetBoxBorder()[eDownDir].width = 1;

    struct RuleLog : iContentHandler {
        void Move(IntVec2 by) override { pen += by; }
        void DrawLine(IntVec2 by) override {
            // Notes where the rule begins, before the pen moves along it.
            rules.push_back(pen);
            pen += by;
        }
        IntVec2 pen;
        std::vector<IntVec2> rules;
    } log;
    const PaginationDescription pages;
    PaginationContextCore core(m_document, pages, log);
    PaginationCtx ctx(core);
    ctx.m_available.extent[eRightDir] = ctx.m_available.extent[eDownDir] = 4000;
    ResultBox result;
    result.NewRootBlock();
    paragraph.AsMutable(ctx)->PlaceContent(ctx, result);
    result.FinalizeContent();
    result.Block().SendTo(log);
    EXPECT_EQ(log.rules, std::vector{(IntVec2{e_char_width + 800, 160})});  // its lower edge, from the right
}

}  // namespace
}  // namespace vnx::Layout
