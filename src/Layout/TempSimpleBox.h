#pragma once

#include "Layout/Placement.h"
#include "Layout/SimpleBox.h"

namespace vnx::Layout {

/// A box on its way onto pages. What its child leaves for the next region is its child there.
class TempSimpleBox final : public iContainer {
public:
    explicit TempSimpleBox(const SimpleBox& box);

    void PlaceContent(const PaginationCtx& ctx, ResultBox& result) override;
    const iDrawableBox* GetDrawableBox() const override { return &m_border; }

private:
    bool IsFixed(Direction d) const { return m_settings.scalability[Axis(d)] <= BoxSizeFixed; }

    DirExtents GetOwnShape(const PaginationCtx& ctx, bool is_resized) const override;
    bool MayPostPosition(Direction d) const override { return !IsFixed(d); }
    PaginationCtx MakeChildContext(const PaginationCtx& ctx, const ResultBox& result) const override;
    void PreMoveChild(Direction d, PaginationCtx& child_ctx, ResultBox& child) override;
    void GrowShape(ResultBox& result, const ResultBox& child) override;
    iContentElement* HandleNonPlacement(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                        const ResultBox& child, size_t index) override;
    iContentElement* HandleOOBContent(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                      const ResultBox& child, size_t index) override;
    bool PositionsItself(Direction d, const PaginationCtx& ctx) const override;
    IntVec2 GetInnerSize(const DirExtents& shape) const override;
    DirExtents GetPostRegion(IntVec2 inner_size) const override;

    const BoxSettings m_settings;
    const SimpleBoxBorder& m_border;
    const int32_t m_width;
    const int32_t m_height;
    iContentElement* mp_child;
};

}  // namespace vnx::Layout
