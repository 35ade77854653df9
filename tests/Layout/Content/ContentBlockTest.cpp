/*
 * Writes text and moves into content blocks, some nested in others, and plays them back through a
 * handler that sums up the moves. The handler notes the pen at each text and again at the end, so
 * one string shows the order of the texts, their places and any move left behind the last text.
 * Blocks are finalized before they are played back.
 */
#include <gtest/gtest.h>

#include "Layout/Content/ContentBlock.h"
#include "Layout/LayoutException.h"

namespace vnx::Layout {
namespace {

/// "text@x,y" for each text, with the pen's place, and the pen's last place.
class TextLog : public iContentHandler {
public:
    void Move(IntVec2 by) override { m_pen += by; }
    void DrawLine(IntVec2 by) override { m_pen += by; }
    void SetRunText(std::string_view text) override { m_log += std::string(text) + GetPen() + ' '; }

    std::string GetPen() const { return '@' + std::to_string(m_pen.x) + ',' + std::to_string(m_pen.y); }
    std::string m_log;

private:
    IntVec2 m_pen;
};

std::string GetLog(const ContentBlock& block) {
    TextLog log;
    block.SendTo(log);
    return log.m_log + log.GetPen();
}

// B is written while the child is still empty, yet it has to follow the child's content. The
// child's move before takes C to 10, its move after adds 5, and B lands at 15.
TEST(ContentBlock, PutsContentWrittenDuringAChildBehindIt) {
    ContentBlock parent, child;
    parent.SetRunText("A");
    parent.AttachDependent(child);
    parent.SetRunText("B");
    child.SetRunText("C");
    child.SetPreMove(eDownDir, 10);
    child.SetPostMove(eDownDir, 5);
    child.FinalizeContent();
    parent.FinalizeContent();
    EXPECT_EQ(GetLog(parent), "A@0,0 C@0,10 B@0,15 @0,15");
}

// The child outlives its first parent, which is finalized without it and then destroyed. What it
// had collected, C, goes to the second parent together with D, which is written later.
TEST(ContentBlock, CarriesAnUnfinishedChildToAnotherParent) {
    ContentBlock child, second;
    {
        ContentBlock first;
        first.AttachDependent(child);
        child.SetRunText("C");
        first.SetRunText("A");
        first.FinalizeContent();
        EXPECT_EQ(GetLog(first), "A@0,0 @0,0");
    }
    second.SetRunText("B");
    second.AttachDependent(child);
    child.SetRunText("D");
    child.FinalizeContent();
    second.FinalizeContent();
    EXPECT_EQ(GetLog(second), "B@0,0 C@0,0 D@0,0 @0,0");
}

TEST(ContentBlock, TakesACompleteChildAtOnce) {
    ContentBlock parent, child;
    child.SetRunText("C");
    child.FinalizeContent();
    parent.AttachDependent(child);
    EXPECT_FALSE(parent.HasOpenChild());
    parent.SetRunText("A");
    parent.FinalizeContent();
    EXPECT_EQ(GetLog(parent), "C@0,0 A@0,0 @0,0");
}

// Repeating the same move is harmless, but 6 after 5 throws, because the place may already have
// been used.
TEST(ContentBlock, KeepsItsPlaceOnceThatIsSet) {
    ContentBlock block;
    block.SetPreMove(eRightDir, 5);
    EXPECT_NO_THROW(block.SetPreMove(eRightDir, 5));
    EXPECT_THROW(block.SetPreMove(eRightDir, 6), LayoutException);
}

}  // namespace
}  // namespace vnx::Layout
