#pragma once

#include "Layout/PaginationContext.h"

namespace vnx::Layout {

/// An element that places others within itself. `PlaceChildContent` does the work that all of them share, and asks the
/// container where its kind matters.
class iContainer : public iMutableElement, public iPostSizer {
public:
    /// Positions the saved children in a region that has grown on the axis of `d`.
    void PostResize(Direction d, const PaginationCtx& ctx, ResultBox& result) override;

protected:
    friend bool PlaceChildContent(iContainer&, const PaginationCtx&, ResultBox&, iContentElement*);

    /// The container alone, without children. `is_resized`: for `PostResize`.
    virtual DirExtents GetOwnShape(const PaginationCtx& ctx, bool is_resized) const = 0;
    /// Whether children are positioned on the axis of `d` only when all of them are placed.
    virtual bool MayPostPosition(Direction d) const = 0;
    /// The region for the first child, and which axes are forced.
    virtual PaginationCtx MakeChildContext(const PaginationCtx& ctx, const ResultBox& result) const = 0;
    /// Sets the child's moves on the axis of `d`. Where siblings follow each other, it takes the child's space off the
    /// region.
    virtual void PreMoveChild(Direction d, PaginationCtx& child_ctx, ResultBox& child) = 0;
    /// Makes the container's shape hold the child.
    virtual void GrowShape(ResultBox& result, const ResultBox& child) = 0;

    // What to place next; null ends the placement. `index` counts the children placed before.

    virtual iContentElement* HandleNonPlacement(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                                const ResultBox& child, size_t index) = 0;
    /// After a child that continues in the next region.
    virtual iContentElement* HandleOOBContent(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                              const ResultBox& child, size_t index) = 0;

    // The second pass

    /// Whether it can start at once. If not, the container's parent calls `PostResize`.
    virtual bool PositionsItself(Direction d, const PaginationCtx&) const { return MayPostPosition(d); }
    /// Of the finished container.
    virtual IntVec2 GetInnerSize(const DirExtents& shape) const = 0;
    /// The region of the saved children.
    virtual DirExtents GetPostRegion(IntVec2 inner_size) const {
        return {
            {0,             0, inner_size.x, inner_size.y},
            {}
        };
    }

    Direction m_flow = eRightDir;
    Direction m_stack = eDownDir;

private:
    void PositionSavedChildren(Direction d, const PaginationCtx& ctx, ResultBox& result, IntVec2 inner_size);

    std::vector<ResultBox> m_saved_children;
};

/// Gives the result the shape of an element without its children, and what follows from that. Returns whether it fits.
/// What is too large by less than a tenth does.
bool CheckFit(iMutableElement& element, const DirExtents& shape, const PaginationCtx& ctx, ResultBox& result);

/// Places the elements from `first` on. Returns whether any was placed.
bool PlaceChildContent(iContainer& container, const PaginationCtx& ctx, ResultBox& result, iContentElement* first);

/// The size of the region within the margins that it shares with `shape`.
IntVec2 GetInnerSize(const DirExtents& region, const DirExtents& shape);

}  // namespace vnx::Layout
