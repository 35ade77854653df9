/*
 * Cuts closed outlines at a rectangle and keeps what is inside or outside it, so that the winding
 * numbers there stay as they were and either fill rule still works. Border finds where segments
 * cross the rectangle and numbers these places round it. Cutter splits the outlines into pieces at
 * the crossings, pairs the pieces' ends along the border, and follows the pairs to closed
 * outlines. Each of these steps needs the one before to be done for the whole figure. Points on
 * the border count as outside. The rectangle must have an area, as places are found by dividing by
 * its sides.
 */
#include "PDF/Redact/RectangleCut.h"

#include <algorithm>
#include <cmath>

#include "Common/PlaneGeometry.h"

namespace vnx::PDF::Redact {

using Common::Outlines;

namespace {

constexpr int e_sides = 4;

/// A place on the border counts the sides counter-clockwise from the lower left corner: 1.5 is the middle of the right
/// one.
class Border {
public:
    struct Crossing {
        Point point;
        double place;
    };
    struct Passage {
        bool exists;  ///< the line runs through the inside
        Crossing in, out;
    };

    explicit Border(const CommonRect& rect) : m_rect(rect) {}

    bool Surrounds(Point p) const { return p.x > m_rect.x1 && p.x < m_rect.x2 && p.y > m_rect.y1 && p.y < m_rect.y2; }

    // Clips the segment against the four sides. `outward` is how far it moves out through a side,
    // `room` how far inside that side `a` lies, and their quotient is the share of the way at
    // which it meets the side. The last entry and the first exit bound the passage. In the square
    // from 0 to 10, the segment from (-5, 5) to (15, 5) comes in at 0.25 through the left side, at
    // place 3.5, and goes out at 0.75 through the right one, at place 1.5.
    Passage FindPassage(Point a, Point b) const {
        const double outward[] = {a.y - b.y, b.x - a.x, b.y - a.y, a.x - b.x};
        const double room[] = {a.y - m_rect.y1, m_rect.x2 - a.x, m_rect.y2 - a.y, a.x - m_rect.x1};
        double in = 0, out = 1;
        int in_side = 0, out_side = 0;
        for (int side = 0; side < e_sides; ++side) {
            // Parallel to this side, and on it or beyond it: nothing of the segment is inside.
            if (outward[side] == 0 && room[side] <= 0)
                return {};
            const double share = room[side] / outward[side];
            // Equality counts, so that a segment that starts exactly on a side is given that side
            // instead of the initial 0. The same holds below for one that ends on a side.
            if (outward[side] < 0 && share >= in) {
                in = share;
                in_side = side;
            } else if (outward[side] > 0 && share <= out) {
                out = share;
                out_side = side;
            }
        }
        // If `a` is inside, only `out` is a real crossing; if `b` is, only `in`.
        return {in < out, MakeCrossing(a + in * (b - a), in_side), MakeCrossing(a + out * (b - a), out_side)};
    }

    /// Those between two places, on the way from one to the other.
    void AppendCorners(double from, double to, std::vector<Point>& points) const {
        // At most one of the loops runs, depending on the direction. From 1.5 to 3.5 the corners
        // are 2 and 3, and on the way back 3 and 2. Places may exceed 4, as GetCorner wraps round.
        for (int corner = static_cast<int>(std::floor(from)) + 1; corner < to; ++corner)
            points.push_back(GetCorner(corner));
        for (int corner = static_cast<int>(std::ceil(from)) - 1; corner > to; --corner)
            points.push_back(GetCorner(corner));
    }

    /// A point just inside.
    Point GetPointAt(double place) const {
        // On the border itself, an outline that runs along it would leave the winding number to
        // rounding. Seen from just inside, it is an outline outside, which agrees with Surrounds.
        constexpr double inward = 1e-9;
        const int side = static_cast<int>(place);
        const Point from = GetCorner(side), to = GetCorner(side + 1), middle = Midpoint(GetCorner(0), GetCorner(2));
        const Point on_border = from + (place - side) * (to - from);
        return on_border + inward * (middle - on_border);
    }

private:
    Point GetCorner(int number) const {
        const Point corners[] = {
            {m_rect.x1, m_rect.y1},
            {m_rect.x2, m_rect.y1},
            {m_rect.x2, m_rect.y2},
            {m_rect.x1, m_rect.y2}
        };
        return corners[number % e_sides];
    }

    /// Exactly on the border, whatever was rounded.
    Crossing MakeCrossing(Point p, int side) const {
        const Point from = GetCorner(side), to = GetCorner(side + 1);
        const bool is_level = side % 2 == 0;
        const double share = is_level ? (p.x - from.x) / (to.x - from.x) : (p.y - from.y) / (to.y - from.y);
        const double along = std::clamp(share, 0.0, 1.0);
        const Point on_border = is_level ? Point{std::clamp(p.x, m_rect.x1, m_rect.x2), from.y}
                                         : Point{from.x, std::clamp(p.y, m_rect.y1, m_rect.y2)};
        // The end of the last side would be place 4, which is the same corner as 0.
        return {on_border, std::fmod(side + along, e_sides)};
    }

    const CommonRect m_rect;
};

// Counts the edges to the right of the point at its height, upward ones as 1 and downward ones as
// -1. A counter-clockwise outline round the point gives 1.
int GetWindingNumber(const Outlines& figure, Point p) {
    int number = 0;
    for (const std::vector<Point>& outline : figure) {
        for (size_t i = 0; i < outline.size(); ++i) {
            const Point a = outline[i], b = outline[i + 1 < outline.size() ? i + 1 : 0];
            // An end exactly at the point's height counts as below it. So a corner there isn't
            // counted for both of its edges, and level edges are skipped.
            const bool goes_up = a.y <= p.y;
            if (goes_up == (b.y <= p.y))
                continue;
            const double side = Cross(b - a, p - a);
            if (goes_up ? side > 0 : side < 0)
                number += goes_up ? 1 : -1;
        }
    }
    return number;
}

/// Cuts the outlines at the border, and joins the pieces of one side along it.
class Cutter {
public:
    Cutter(const Outlines& figure, const CommonRect& rect, bool keeps_inside)
        : m_figure(figure), m_border(rect), m_keeps_inside(keeps_inside) {}

    Outlines Cut() {
        for (const std::vector<Point>& outline : m_figure)
            AddPieces(outline);
        JoinPieces();
        for (size_t i = 0; i < m_pieces.size(); ++i)
            TraceFrom(i);
        return std::move(m_result);
    }

private:
    struct Piece {
        std::vector<Point> points;
        double begin = 0, end = 0;  ///< places
        // The piece that follows it, by way of these places
        size_t next = 0;
        double from = 0, to = 0;
        bool is_traced = false;
    };
    /// A point of an outline. Behind one where it crosses the border, it is on the other side.
    struct Step {
        Point point;
        double place = -1;
        bool goes_out = false;

        bool IsCrossing() const { return place >= 0; }
    };
    /// An end of a piece on the border.
    struct Joint {
        double place;
        bool goes_out;
        size_t piece;
    };

    // Crossings in and out alternate, since they follow from whether the ends of each edge are
    // inside. An edge that runs right through adds both.
    std::vector<Step> ListSteps(const std::vector<Point>& outline) const {
        std::vector<Step> steps;
        for (size_t i = 0; i < outline.size(); ++i) {
            const Point a = outline[i], b = outline[i + 1 < outline.size() ? i + 1 : 0];
            steps.push_back({a});
            const bool is_inside = m_border.Surrounds(a), ends_inside = m_border.Surrounds(b);
            if (is_inside && ends_inside)
                continue;
            const Border::Passage passage = m_border.FindPassage(a, b);
            if (ends_inside || (!is_inside && passage.exists))
                steps.push_back({passage.in.point, passage.in.place, false});
            if (is_inside || (!ends_inside && passage.exists))
                steps.push_back({passage.out.point, passage.out.place, true});
        }
        return steps;
    }

    void AddPieces(const std::vector<Point>& outline) {
        std::vector<Step> steps = ListSteps(outline);
        // When the inside is kept, a piece begins where the outline comes in; when the outside is
        // kept, where it goes out.
        const auto begins_piece = [&](const Step& step) {
            return step.IsCrossing() && step.goes_out != m_keeps_inside;
        };
        const auto first = std::ranges::find_if(steps, begins_piece);
        // Without crossings the outline lies wholly on one side, and its first point tells which.
        if (first == steps.end()) {
            if (!outline.empty() && m_border.Surrounds(outline[0]) == m_keeps_inside)
                m_result.push_back(outline);
            return;
        }
        // With the beginning of a piece in front, no piece runs on past the end of the list.
        std::ranges::rotate(steps, first);
        bool is_kept = false;
        for (const Step& step : steps) {
            if (begins_piece(step))
                m_pieces.push_back({.begin = step.place});
            if (is_kept || begins_piece(step))
                m_pieces.back().points.push_back(step.point);
            if (step.IsCrossing()) {
                is_kept = begins_piece(step);
                if (!is_kept)
                    m_pieces.back().end = step.place;
            }
        }
    }

    /// Along the border, the figure's winding number changes at each joint. Two joints belong together if it is farther
    /// from zero all the way between them.
    void JoinPieces() {
        std::vector<Joint> joints;
        for (size_t i = 0; i < m_pieces.size(); ++i) {
            joints.push_back({m_pieces[i].begin, !m_keeps_inside, i});
            joints.push_back({m_pieces[i].end, m_keeps_inside, i});
        }
        std::ranges::sort(joints, {}, &Joint::place);
        const int turns = StartWhereLeastWound(joints);

        // Pairs joints like brackets: one with the same direction as the last open one goes
        // deeper, the opposite one closes it. Through the square from 0 to 10, a strip from y = 1
        // to 3 has joints at 1.1, 1.3, 3.7 and 3.9. Turned round, they are 3.7, 3.9, 5.1 and 5.3,
        // and pair up in this order.
        std::vector<Joint> open;
        for (const Joint& joint : joints) {
            if (open.empty() || open.back().goes_out == joint.goes_out) {
                open.push_back(joint);
                continue;
            }
            const bool is_end = joint.goes_out == m_keeps_inside;
            const Joint &end = is_end ? joint : open.back(), &begin = is_end ? open.back() : joint;
            Piece& piece = m_pieces[end.piece];
            // The way leads from the end of one piece to the beginning of the next, which may be
            // clockwise.
            piece.next = begin.piece;
            piece.from = end.place;
            piece.to = begin.place;
            open.pop_back();
        }

        std::vector<Point> whole_border;
        // What the figure is wound all along the border belongs to no pair, and is made up for by
        // whole rounds. For the inside they run as the figure does. For the outside they run
        // against it: a counter-clockwise outline round the whole rectangle stays, and one
        // clockwise round makes the hole in it.
        if ((turns > 0) == m_keeps_inside)
            m_border.AppendCorners(-0.5, e_sides - 0.5, whole_border);
        else
            m_border.AppendCorners(e_sides - 0.5, -0.5, whole_border);
        m_result.insert(m_result.end(), std::abs(turns), whole_border);
    }

    /// Turns the joints round so that they begin behind the stretch whose winding number is nearest to zero, and
    /// returns that.
    int StartWhereLeastWound(std::vector<Joint>& joints) const {
        // Without joints the winding number is the same all along the border, so one place is
        // enough.
        if (joints.empty())
            return GetWindingNumber(m_figure, m_border.GetPointAt(0.5));
        // Rounding does least harm in the middle of the longest stretch.
        const auto get_length = [&](size_t i) {
            return i + 1 < joints.size() ? joints[i + 1].place - joints[i].place
                                         : joints[0].place + e_sides - joints[i].place;
        };
        size_t longest = 0;
        for (size_t i = 1; i < joints.size(); ++i)
            if (get_length(i) > get_length(longest))
                longest = i;
        const double middle = std::fmod(joints[longest].place + get_length(longest) / 2, e_sides);
        int turns = GetWindingNumber(m_figure, m_border.GetPointAt(middle));

        size_t least = longest;
        int least_turns = turns;
        for (size_t i = longest + 1; i < longest + joints.size(); ++i) {
            // Counter-clockwise along the border, the number rises by one behind a joint where the
            // outline goes out, and falls by one where it comes in. So only one stretch has to be
            // measured.
            turns += joints[i % joints.size()].goes_out ? 1 : -1;
            if (std::abs(turns) < std::abs(least_turns)) {
                least_turns = turns;
                least = i % joints.size();
            }
        }
        // Joints that move to the back are one round further on. Their places must still increase,
        // or a pair on both sides of place 0 would be joined the long way round.
        for (size_t i = 0; i <= least; ++i)
            joints[i].place += e_sides;
        std::ranges::rotate(joints, joints.begin() + least + 1);
        return least_turns;
    }

    // Each end has been paired with one beginning, so `next` leads back to `first` in the end.
    // Pieces that an earlier call has used are passed over.
    void TraceFrom(size_t first) {
        if (m_pieces[first].is_traced)
            return;
        std::vector<Point>& outline = m_result.emplace_back();
        for (size_t i = first; !m_pieces[i].is_traced; i = m_pieces[i].next) {
            Piece& piece = m_pieces[i];
            piece.is_traced = true;
            outline.insert(outline.end(), piece.points.begin(), piece.points.end());
            m_border.AppendCorners(piece.from, piece.to, outline);
        }
    }

    const Outlines& m_figure;
    const Border m_border;
    const bool m_keeps_inside;
    std::vector<Piece> m_pieces;
    Outlines m_result;
};

}  // namespace

Outlines CutOutside(const Outlines& figure, const CommonRect& rect) { return Cutter(figure, rect, false).Cut(); }
Outlines CutInside(const Outlines& figure, const CommonRect& rect) { return Cutter(figure, rect, true).Cut(); }

bool ReachesInto(const Outlines& figure, Common::PolygonFill fill, const CommonRect& rect) {
    const Border border(rect);
    for (const std::vector<Point>& outline : figure)
        for (size_t i = 0; i < outline.size(); ++i)
            if (border.Surrounds(outline[i]) ||
                border.FindPassage(outline[i], outline[i + 1 < outline.size() ? i + 1 : 0]).exists)
                return true;
    // No outline runs through the inside, so its middle speaks for all of it. The remainder of a
    // negative odd number is -1, hence the comparison with zero.
    const int turns = GetWindingNumber(figure, {(rect.x1 + rect.x2) / 2, (rect.y1 + rect.y2) / 2});
    return fill == Common::PolygonFill::e_non_zero ? turns != 0 : turns % 2 != 0;
}

}  // namespace vnx::PDF::Redact
