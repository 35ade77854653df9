#pragma once

#include <array>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Point.h"

namespace vnx::PDF::Annots {

/// A rubber of some width that moves along a line. What it covers is a rectangle that reaches beyond both ends and both
/// sides of the line by that width.
class InkEraser {
public:
    using Stroke = std::vector<Point>;

    /// A tap, from a point to itself, counts as a movement of 5 units to the right.
    InkEraser(Point from, Point to, double width);

    CommonRect GetBox() const;

    /// Cuts the strokes at the edge of the rectangle. The first piece of a stroke keeps its place, the others go to the
    /// end of the list; where nothing is left of a piece, it stays as an empty stroke.
    void Erase(std::vector<Stroke>& strokes) const;

private:
    /// The part of a segment that lies inside, from 0 to 1. None unless it enters before it leaves.
    struct Passage {
        double enter, leave;
    };

    bool Covers(Point point) const;
    Passage FindPassage(Point a, Point b) const;
    std::vector<Stroke> Cut(const Stroke& stroke) const;

    std::array<Point, 4> m_corners;  // counter-clockwise
};

}  // namespace vnx::PDF::Annots
