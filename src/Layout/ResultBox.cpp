#include "Layout/ResultBox.h"

#include "Layout/LayoutException.h"

namespace vnx::Layout {

void ResultBox::NewRootBlock() {
    LAYOUT_CHECK(!IsValid());
    *this = {};
    mp_content = std::make_unique<ContentBlock>();
}

void ResultBox::Reset(ResultBox& parent) {
    NewRootBlock();
    parent.AttachChild(*this);
}

ContentBlock& ResultBox::Block() const {
    LAYOUT_CHECK(IsValid());
    return *mp_content;
}

void ResultBox::AddChildContent(ResultBox& child) {
    LAYOUT_CHECK(child.Block().IsComplete());
    AttachChild(child);
}

void ResultBox::FinalizeContent() {
    if (m_drawable)
        m_drawable->Draw(Shape().extent, Block());
    m_drawable = nullptr;
    Block().FinalizeContent();
}

void ResultBox::Release() {
    FinalizeContent();
    mp_content.reset();
}

void ResultBox::SetCannotPlace(IntVec2 shortfall) {
    LAYOUT_CHECK(shortfall.x > 0 || shortfall.y > 0);
    m_flags = e_cannot_place;
    m_shortfall = shortfall;
    if (IsValid())
        Shape() = {};
}

void ResultBox::SetPreMove(IntVec2 value) {
    SetPreMove(eRightDir, value.x);
    SetPreMove(eDownDir, value.y);
}

void ResultBox::DoPostResize(Direction d, const PaginationCtx& ctx) {
    LAYOUT_CHECK(!PlacementFinalized());
    LAYOUT_CHECK(NeedsPostResize(d));
    m_second_pass_acceptor[Axis(d)]->PostResize(d, ctx, *this);
}

}  // namespace vnx::Layout
