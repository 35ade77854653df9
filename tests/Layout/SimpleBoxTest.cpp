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

TEST_F(SimpleBoxTest, TakesItsSize) {
    m_box.SetWidth(20);
    m_box.SetHeight(10);
    m_settings.margin[eLeftDir] = 5;
    EXPECT_EQ(Place(m_box), "");
    EXPECT_EQ(m_shape, (DirExtents{
                           {0, 400, 800, 0},
                           {5, 0,   0,   0}
    }));

    m_settings.scalability[0] = BoxExpandToFill;
    m_settings.scalability[1] = BoxExpandToContents;
    m_settings.padding[eDownDir] = 7;
    m_box.AddChild(MakeParagraph("a\nb"));
    EXPECT_EQ(Place(m_box), "0,0 a|0,1 b");
    EXPECT_EQ(m_shape.extent[eRightDir], 10 * e_char_width - 5);
    EXPECT_EQ(m_shape.extent[eUpDir], 2 * e_line_height + 7);
}

TEST_F(SimpleBoxTest, ContinuesWithItsChild) {
    m_box.SetWidth(ToPoints(5 * e_char_width));
    m_box.SetHeight(20);
    m_box.AddChild(MakeParagraph("1234 567 89"));
    EXPECT_EQ(Place(m_box), "0,0 1234|0,1 567/0,0 89");
}

}  // namespace
}  // namespace vnx::Layout
