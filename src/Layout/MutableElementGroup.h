#pragma once

#include "Layout/Placement.h"

namespace vnx::Layout {

/// How the elements of a group stand on one axis.
enum SeriesAlignment {
    eSeriesAlignmentInvalid,
    eSeriesPlacementStart,
    eSeriesPlacementCentered,
    eSeriesPlacementBaseline,
    eSeriesPlacementEnd,
    eSeriesPlacementNextTo  ///< one after the other; with all else each has the whole space
};

/// Places a row of siblings.
class MutableElementGroup : public iContainer {
public:
    struct Settings {
        SeriesAlignment horizontal = eSeriesPlacementStart;
        SeriesAlignment vertical = eSeriesPlacementStart;
        Direction horizontal_direction = eRightDir;
        Direction vertical_direction = eDownDir;
    };

    MutableElementGroup(const Settings& settings, iContentElement* first);

    /// The first element to place.
    iContentElement* FirstElement() const { return m_first; }
    void PlaceContent(const PaginationCtx& ctx, ResultBox& result) override;

protected:
    DirExtents GetOwnShape(const PaginationCtx&, bool) const override { return {}; }
    bool MayPostPosition(Direction d) const override { return m_align[Axis(d)] != eSeriesPlacementNextTo; }
    PaginationCtx MakeChildContext(const PaginationCtx& ctx, const ResultBox& result) const override;
    void PreMoveChild(Direction d, PaginationCtx& child_ctx, ResultBox& child) override;
    void GrowShape(ResultBox& result, const ResultBox& child) override;
    iContentElement* HandleNonPlacement(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                        const ResultBox& child, size_t index) override;
    iContentElement* HandleOOBContent(const PaginationCtx& ctx, ResultBox& result, iMutableElement& element,
                                      const ResultBox& child, size_t index) override;
    IntVec2 GetInnerSize(const DirExtents& shape) const override;

    iContentElement* m_first;
    /// What goes on in the next region where the elements stand side by side; `NullElement`s hold the places of the
    /// rest.
    std::vector<iMutableElement*> m_continuation;

private:
    void StartContinuation();
    void ContinueNextTime(ResultBox& result);

    const SeriesAlignment m_align[2];  // by axis
    IntVec2 m_offset;                  // how far those that follow each other have led
};

}  // namespace vnx::Layout
