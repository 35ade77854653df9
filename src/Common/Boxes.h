#pragma once

#include <algorithm>

#include "Common/CommonRect.h"

/// For rectangles that are known to be normalised. The members of `CommonRect` take any, and so are slower.
namespace vnx {

constexpr bool HasArea(const CommonRect& box) { return box.x1 < box.x2 && box.y1 < box.y2; }

constexpr CommonRect Grown(const CommonRect& box, double margin) {
    return {box.x1 - margin, box.y1 - margin, box.x2 + margin, box.y2 + margin};
}

constexpr CommonRect UniteBoxes(const CommonRect& a, const CommonRect& b) {
    return {std::min(a.x1, b.x1), std::min(a.y1, b.y1), std::max(a.x2, b.x2), std::max(a.y2, b.y2)};
}

/// All zeros when they share no area.
constexpr CommonRect Intersection(const CommonRect& a, const CommonRect& b) {
    const CommonRect both{std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2)};
    return HasArea(both) ? both : CommonRect{};
}

/// The distance between two boxes along an axis; minus their overlap when they have one.
constexpr double GapX(const CommonRect& a, const CommonRect& b) { return std::max(a.x1, b.x1) - std::min(a.x2, b.x2); }
constexpr double GapY(const CommonRect& a, const CommonRect& b) { return std::max(a.y1, b.y1) - std::min(a.y2, b.y2); }

/// Edges count, so that a box without width or height can touch another.
constexpr bool BoxesTouch(const CommonRect& a, const CommonRect& b) {
    return a.x1 <= b.x2 && b.x1 <= a.x2 && a.y1 <= b.y2 && b.y1 <= a.y2;
}

/// Whether they share an area.
constexpr bool BoxesOverlap(const CommonRect& a, const CommonRect& b) { return GapX(a, b) < 0 && GapY(a, b) < 0; }

}  // namespace vnx
