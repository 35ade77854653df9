#pragma once

#include <cstdint>

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Annots {

/// A freehand drawing: paths of points, stroked with round caps and joins.
class VNX_API Ink : public Markup {
public:
    explicit Ink(SDF::Obj* dict = nullptr) : Markup(dict) {}
    explicit Ink(const Annot& annot) : Markup(annot.GetSDFObj()) {}
    /// In red, without paths.
    static Ink Create(SDF::SDFDoc& doc, const Rect& pos);

    /// What isn't there counts 0, and lies at (0, 0).
    int GetPathCount() const;
    int GetPointCount(uint32_t path_index) const;
    Point GetPoint(uint32_t path_index, uint32_t point_index) const;
    /// Grows the rectangle over it. Paths that are missing before it become empty, and points (0, 0).
    void SetPoint(uint32_t path_index, uint32_t point_index, Point point);

    /// Removes what a rubber of that width covers as it moves from one point to the other, and cuts the paths there.
    /// Rectangle and appearance stay as they are. False when it passes beside the annotation.
    bool Erase(Point from, Point to, double width);

    /// Whether the appearance has curves that pass within 2 units of the points, and fits the rectangle to them.
    /// True unless /MK has /__smooth_with_bezier_curve false.
    bool GetSmoothing() const;

protected:
    void PrepareRefreshImpl() override;
    void RefreshAppearanceImpl() override;
    void ChangeRectImpl(const Rect& new_rect) override;

private:
    SDF::Obj* FindPath(uint32_t index) const;
};

}  // namespace vnx::PDF::Annots
