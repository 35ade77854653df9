#include "PDF/Annots/InkEraser.h"

#include <algorithm>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF::Annots {
namespace {

/// Positive to the right of the line from `a` to `b`.
double GetSideOfLine(Point a, Point b, Point p) { return Cross(p - a, b - a); }

bool IsClose(Point a, Point b) {
    constexpr double e_tolerance = 0.1;
    return std::abs(a.x - b.x) < e_tolerance && std::abs(a.y - b.y) < e_tolerance;
}

}  // namespace

InkEraser::InkEraser(Point from, Point to, double width) {
    constexpr double e_tap_length = 5;
    if (from == to)
        to.x += e_tap_length;
    const Point along = width * Normalized(to - from), across{-along.y, along.x};
    const Point start = from - along, end = to + along;
    m_corners = {start - across, end - across, end + across, start + across};
}

CommonRect InkEraser::GetBox() const { return BoundingBox(m_corners); }

bool InkEraser::Covers(Point point) const {
    for (size_t i = 0; i < m_corners.size(); ++i)
        if (GetSideOfLine(m_corners[i], m_corners[(i + 1) % 4], point) > 0)
            return false;
    return true;
}

InkEraser::Passage InkEraser::FindPassage(Point a, Point b) const {
    Passage passage{0, 1};
    for (size_t i = 0; i < m_corners.size(); ++i) {
        const double side_a = GetSideOfLine(m_corners[i], m_corners[(i + 1) % 4], a);
        const double side_b = GetSideOfLine(m_corners[i], m_corners[(i + 1) % 4], b);
        if (side_a > 0 && side_b > 0)
            return {1, 0};
        if (side_a > 0)
            passage.enter = std::max(passage.enter, side_a / (side_a - side_b));
        else if (side_b > 0)
            passage.leave = std::min(passage.leave, side_a / (side_a - side_b));
    }
    return passage;
}

std::vector<InkEraser::Stroke> InkEraser::Cut(const Stroke& stroke) const {
    std::vector<Stroke> pieces(1);
    bool was_covered = false;
    for (size_t i = 0; i < stroke.size(); ++i) {
        const bool is_covered = Covers(stroke[i]);
        if (i > 0 && !(was_covered && is_covered)) {
            const Point a = stroke[i - 1], b = stroke[i];
            const Passage passage = FindPassage(a, b);
            const Point entry = a + passage.enter * (b - a), exit = a + passage.leave * (b - a);
            if (was_covered) {
                pieces.back().push_back(exit);
            } else if (is_covered) {
                pieces.back().push_back(entry);
            } else if (passage.enter < passage.leave && !IsClose(entry, a) && !IsClose(exit, b)) {
                pieces.back().push_back(entry);
                pieces.push_back({exit});
            }
        }
        if (!is_covered)
            pieces.back().push_back(stroke[i]);
        else if (!was_covered)
            pieces.emplace_back();
        was_covered = is_covered;
    }
    return pieces;
}

void InkEraser::Erase(std::vector<Stroke>& strokes) const {
    std::erase_if(strokes, [this](const Stroke& stroke) { return stroke.size() == 1 && Covers(stroke[0]); });
    std::vector<Stroke> later_pieces;
    for (Stroke& stroke : strokes) {
        std::vector<Stroke> pieces = Cut(stroke);
        stroke = std::move(pieces.front());
        std::move(pieces.begin() + 1, pieces.end(), std::back_inserter(later_pieces));
    }
    std::ranges::move(later_pieces, std::back_inserter(strokes));
}

}  // namespace vnx::PDF::Annots
