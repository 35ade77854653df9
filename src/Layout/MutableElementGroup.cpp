#include "Layout/MutableElementGroup.h"

#include <algorithm>

#include "Layout/LayoutException.h"

namespace vnx::Layout {

MutableElementGroup::MutableElementGroup(const Settings& settings, iContentElement* first)
    : m_first(first), m_align{settings.horizontal, settings.vertical} {
    for (const SeriesAlignment align : m_align)
        LAYOUT_CHECK(align >= eSeriesPlacementStart && align <= eSeriesPlacementNextTo);
    m_flow = settings.horizontal_direction;
    m_stack = settings.vertical_direction;
}

void MutableElementGroup::PlaceContent(const PaginationCtx& ctx, ResultBox& result) {
    m_offset = {};
    StartContinuation();
    if (CheckFit(*this, {}, ctx, result))
        PlaceChildContent(*this, ctx, result, m_first);
    result.Block().Move(-m_offset);
}

void MutableElementGroup::StartContinuation() {
    if (m_continuation.empty())
        return;
    for (size_t i = 0; i < m_continuation.size(); ++i)
        m_continuation[i]->SetNext(i + 1 < m_continuation.size() ? m_continuation[i + 1] : nullptr);
    m_first = m_continuation.front();
    m_continuation.clear();
}

PaginationCtx MutableElementGroup::MakeChildContext(const PaginationCtx& ctx, const ResultBox& result) const {
    PaginationCtx child_ctx = ctx;
    child_ctx.SetFlag(eRightDir, PaginationCtx::e_force, false);
    child_ctx.SetFlag(ctx.m_flow, PaginationCtx::e_force, true);
    for (const Direction d : {eLeftDir, eUpDir, eRightDir, eDownDir}) {
        child_ctx.m_available.extent[d] -= Collapse(ctx.m_available.margin[d], result.Shape().margin[d]);
        child_ctx.m_available.margin[d] = 0;
    }
    return child_ctx;
}

void MutableElementGroup::PreMoveChild(Direction d, PaginationCtx& child_ctx, ResultBox& child) {
    const DirExtents& shape = child.Shape();
    const DirExtents& region = child_ctx.m_available;
    int32_t move = 0;
    switch (m_align[Axis(d)]) {
        case eSeriesPlacementStart:
            move = region.LeadingOffset(d, shape);
            break;
        case eSeriesPlacementCentered:
            move = region.CentreOffset(d, shape);
            break;
        case eSeriesPlacementEnd:
            move = region.TrailingOffset(d, shape);
            break;
        case eSeriesPlacementNextTo: {
            const int32_t lead = region.LeadingOffset(d, shape);
            child.SetPreMove(d, Along(d, lead)[d]);
            child.Block().SetPostMove(d, Along(d, shape.extent[d])[d]);
            m_offset += Along(d, lead + shape.extent[d]);
            return child_ctx.Advance(d, shape, lead);
        }
        default:
            break;
    }
    child.SetPreMove(d, Along(d, move)[d]);
    child.Block().SetPostMove(d, -Along(d, move)[d]);
}

void MutableElementGroup::GrowShape(ResultBox& result, const ResultBox& child) {
    DirExtents& own = result.Shape();
    const DirExtents& shape = child.Shape();
    for (const Direction d : {m_flow, m_stack}) {
        if (MayPostPosition(d)) {
            own.extent[d] = std::max(own.extent[d], shape.SizeWithMargins(d));
        } else {
            own.extent[d] += std::max(shape.margin[Opposite(d)], own.margin[d]) + shape.Size(d);
            own.margin[d] = shape.margin[d];
        }
    }
}

IntVec2 MutableElementGroup::GetInnerSize(const DirExtents& shape) const {
    return {shape.SizeWithMargins(eRightDir), shape.SizeWithMargins(eDownDir)};
}

void MutableElementGroup::ContinueNextTime(ResultBox& result) {
    result.m_overstack_next = this;
    result.m_flags |= ResultBox::e_continues;
}

iContentElement* MutableElementGroup::HandleNonPlacement(const PaginationCtx& ctx, ResultBox& result,
                                                         iMutableElement& element, const ResultBox& child,
                                                         size_t index) {
    LAYOUT_CHECK(m_align[1] == eSeriesPlacementNextTo && child.m_shortfall.x <= 0);
    VNX_CHECK_AS(LayoutException, index > 0 || ctx.m_origin != ctx.Core().m_column_origin,
                 "An element is higher than the page");
    ContinueNextTime(result);
    m_first = &element;
    return nullptr;
}

iContentElement* MutableElementGroup::HandleOOBContent(const PaginationCtx& ctx, ResultBox& result,
                                                       iMutableElement& element, const ResultBox& child, size_t index) {
    VNX_CHECK_AS(LayoutException,
                 !child.HasFlag(ResultBox::e_no_progress) || index > 0 || ctx.m_origin != ctx.Core().m_column_origin,
                 "An element is higher than the page");
    iMutableElement& rest = *child.m_overstack_next;
    ContinueNextTime(result);
    if (m_align[1] == eSeriesPlacementNextTo) {
        if (&rest != &element)
            rest.SetNext(element.Next());
        m_first = &rest;
        return nullptr;
    }
    while (m_continuation.size() < index)
        m_continuation.push_back(&ctx.Make<NullElement>());
    m_continuation.push_back(&rest);
    return child.m_next;
}

}  // namespace vnx::Layout
