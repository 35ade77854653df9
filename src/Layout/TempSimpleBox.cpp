#include "Layout/TempSimpleBox.h"

#include <algorithm>

namespace vnx::Layout {

TempSimpleBox::TempSimpleBox(const SimpleBox& box)
    : m_settings(box.GetSettings()),
      m_border(box.GetBoxBorder()),
      m_width(FromPoints(box.GetWidth())),
      m_height(FromPoints(box.GetHeight())),
      mp_child(box.FirstChild()) {}

void TempSimpleBox::PlaceContent(const PaginationCtx& ctx, ResultBox& result) {
    m_flow = ctx.m_flow;
    m_stack = ctx.m_stack;
    if (!CheckFit(*this, GetOwnShape(ctx, false), ctx, result))
        return;
    for (const Direction d : {eRightDir, eDownDir})
        if (!IsFixed(d) && ctx.HasFlag(d, PaginationCtx::e_post_position))
            result.m_second_pass_acceptor[Axis(d)] = this;
    if (mp_child)
        PlaceChildContent(*this, ctx, result, mp_child);
}

/// A box that grows with its content or its neighbours begins with its own size.
DirExtents TempSimpleBox::GetOwnShape(const PaginationCtx& ctx, bool is_resized) const {
    DirExtents shape;
    std::ranges::copy(m_settings.margin, shape.margin);
    const IntVec2 inner_size = Layout::GetInnerSize(ctx.m_available, shape);
    const auto fills = [&](Direction d) {
        return !IsFixed(d) && (is_resized || m_settings.scalability[Axis(d)] == BoxExpandToFill);
    };
    shape.extent[eRightDir] = fills(eRightDir) ? inner_size.x : m_width;
    shape.extent[eUpDir] = fills(eDownDir) ? inner_size.y : m_height;
    return shape;
}

PaginationCtx TempSimpleBox::MakeChildContext(const PaginationCtx& ctx, const ResultBox&) const {
    PaginationCtx child_ctx = ctx;
    child_ctx.m_available = GetPostRegion(GetInnerSize(GetOwnShape(ctx, true)));
    for (const Direction d : {eRightDir, eDownDir})
        child_ctx.SetFlag(d, PaginationCtx::e_force, IsFixed(d) || ctx.HasFlag(d, PaginationCtx::e_force));
    return child_ctx;
}

void TempSimpleBox::PreMoveChild(Direction d, PaginationCtx& child_ctx, ResultBox& child) {
    const int32_t position = GetPosition(m_settings.justification[Axis(d)], d, child_ctx.m_available, child.Shape());
    child.SetPreMove(d, position);
    child.Block().SetPostMove(d, -position);
}

void TempSimpleBox::GrowShape(ResultBox& result, const ResultBox& child) {
    result.m_flags |= child.m_flags;
    const auto grow = [&](Direction d, Direction growing_side) {
        if (IsFixed(d))
            return;
        const int32_t needed =
            child.Shape().SizeWithMargins(d) + m_settings.padding[d] + m_settings.padding[Opposite(d)];
        result.Shape().extent[growing_side] += std::max(needed - result.Shape().Size(d), 0);
    };
    grow(eRightDir, eRightDir);
    grow(eDownDir, eUpDir);
}

iContentElement* TempSimpleBox::HandleNonPlacement(const PaginationCtx&, ResultBox& result, iMutableElement&,
                                                   const ResultBox& child, size_t) {
    result.SetCannotPlace(child.m_shortfall);
    return nullptr;
}

iContentElement* TempSimpleBox::HandleOOBContent(const PaginationCtx&, ResultBox& result, iMutableElement&,
                                                 const ResultBox& child, size_t) {
    mp_child = child.m_overstack_next;
    result.m_overstack_next = this;
    result.m_flags |= ResultBox::e_continues;
    return nullptr;
}

bool TempSimpleBox::PositionsItself(Direction d, const PaginationCtx& ctx) const {
    return !IsFixed(d) && !ctx.HasFlag(d, PaginationCtx::e_post_position);
}

IntVec2 TempSimpleBox::GetInnerSize(const DirExtents& shape) const {
    return {shape.Size(eRightDir), shape.Size(eDownDir)};
}

DirExtents TempSimpleBox::GetPostRegion(IntVec2 inner_size) const {
    const int32_t* padding = m_settings.padding;
    DirExtents region;
    region.extent[eLeftDir] = -padding[eLeftDir];
    region.extent[eUpDir] = inner_size.y - padding[eUpDir];
    region.extent[eRightDir] = inner_size.x - padding[eRightDir];
    region.extent[eDownDir] = -padding[eDownDir];
    return region;
}

}  // namespace vnx::Layout
