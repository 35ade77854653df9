/*
 * Draws the four sides of a box as relative pen movements that start and end at the element's
 * origin, so that callers can go on from there. Draw first pushes each edge outwards by the offset
 * of its side. It then strokes either one path, when the sides look alike, or four separate lines
 * through DrawSide.
 */
#include "Layout/SimpleBoxBorder.h"

#include <algorithm>

namespace vnx::Layout {

// Offsets aren't compared: they only shift the corners, which Draw has worked out by then, and one
// path can still join them.
bool SimpleBoxBorder::LooksTheSameAllRound() const {
    return std::ranges::all_of(m_sides, [&](const SimpleBorder& side) {
        return side.width == m_sides[0].width && side.color == m_sides[0].color;
    });
}

void SimpleBoxBorder::Draw(const int32_t (&extent)[4], iContentHandler& handler) const {
    if (std::ranges::all_of(m_sides, [](const SimpleBorder& side) { return side.width == 0; }))
        return;
    const auto reach = [&](Direction side) { return extent[side] + m_sides[side].offset; };
    const IntVec2 to_corner = {-reach(eLeftDir), -reach(eUpDir)};
    const int32_t width = reach(eLeftDir) + reach(eRightDir);
    const int32_t height = reach(eUpDir) + reach(eDownDir);

    if (LooksTheSameAllRound()) {  // one path, so that the corners join
        // Seen from the upper left corner, with width 100, height 50 and half 2, the pen goes from
        // (-2, 0) to (100, 0), (100, 50), (0, 50) and (0, 2). The extra half at the start fills
        // the first corner, and the last line stops at the lower edge of the top line.
        const int32_t half = m_sides[0].width / 2;
        handler.SetLineWidth(m_sides[0].width);
        handler.SetLineColor(m_sides[0].color);
        handler.Move(to_corner + IntVec2{-half, 0});
        handler.DrawLine({width + half, 0});
        handler.DrawLine({0, height});
        handler.DrawLine({-width, 0});
        handler.DrawLine({0, half - height});
        handler.Move(-to_corner + IntVec2{0, -half});
        return;
    }
    // The corners belong to the horizontal sides.
    const int32_t left = m_sides[eLeftDir].width / 2, right = m_sides[eRightDir].width / 2;
    // Horizontal lines grow by half the width of the vertical ones, and vertical lines shrink by
    // half the width of the horizontal ones, hence the minus signs below. Otherwise the colours
    // would overlap in the corners.
    const int32_t up = m_sides[eUpDir].width / 2, down = m_sides[eDownDir].width / 2;
    handler.Move(to_corner);
    DrawSide(eUpDir, {width, 0}, left, right, handler);
    DrawSide(eRightDir, {0, height}, -up, -down, handler);
    DrawSide(eDownDir, {-width, 0}, right, left, handler);
    DrawSide(eLeftDir, {0, -height}, -down, -up, handler);
    handler.Move(-to_corner);
}

/// `before` and `after` lengthen the line at its ends; the pen goes from corner to corner all the same.
void SimpleBoxBorder::DrawSide(Direction side, IntVec2 corner_to_corner, int32_t before, int32_t after,
                               iContentHandler& handler) const {
    // A side that isn't drawn still moves the pen, since the next side starts at its end.
    if (m_sides[side].width == 0)
        return handler.Move(corner_to_corner);
    const Direction along = static_cast<Direction>((side + 1) % 4);  // clockwise
    handler.SetLineWidth(m_sides[side].width);
    handler.SetLineColor(m_sides[side].color);
    handler.Move(Along(along, -before));
    // With a side of 100, 2 before and 3 after, the pen moves by -2, draws 105 and moves by -3,
    // which makes 100 again.
    handler.DrawLine(corner_to_corner + Along(along, before + after));
    handler.Move(Along(along, -after));
}

}  // namespace vnx::Layout
