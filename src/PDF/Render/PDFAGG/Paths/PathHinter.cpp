#include "PDF/Render/PDFAGG/Paths/PathHinter.h"

#include <cmath>
#include <limits>

#include "Common/Numeric.h"
#include "PDF/PathData.h"
#include "PDF/Render/PDFAGG/Paths/StrokeSnapping.h"

namespace vnx::PDF {
namespace {

using enum PathData::PathSegmentType;

constexpr int32_t e_pixel = 512;
constexpr double e_max_units = 1047483640;
constexpr double e_max_score = 5.3;
/// A filled rectangle is snapped when a side is longer than this.
constexpr int32_t e_long_side = 15 * e_pixel;
/// The edges of other fills only when they are larger than this many pixels both ways.
constexpr double e_huge_fill = 7680;

constexpr uint8_t rectangle_operators[] = {e_moveto, e_lineto, e_lineto, e_lineto, e_closepath};

/// Halves away from zero.
int32_t RoundPixel(int32_t v) { return v >= 0 ? (v + 256) & ~511 : -((256 - v) & ~511); }
int32_t FloorPixel(int32_t v) { return v & ~511; }

/// Gives one side of a rectangle a whole number of pixels, at least one, around the same middle.
void SnapExtent(int32_t& low, int32_t& high) {
    const int32_t size = high - low < 257 ? e_pixel : (high - low + 383) & ~511;
    low = RoundPixel(((low + high) >> 1) - (size >> 1));
    high = low + size;
}

}  // namespace

void PathHinter::BeginPage() {
    constexpr int32_t least = std::numeric_limits<int32_t>::min(), most = std::numeric_limits<int32_t>::max();
    const Units low{least, least}, high{most, most};
    m_clip_boxes.assign(1, Box{low, high});
    for (SnapMemory& memory : m_memory)
        memory.Clear();
}

void PathHinter::PushClipBox() { m_clip_boxes.push_back(m_clip_boxes.back()); }

void PathHinter::PopClipBox() {
    if (m_clip_boxes.size() > 1)
        m_clip_boxes.pop_back();
}

bool PathHinter::HintFill(const PathView& path, const Common::Matrix2D& mtx, bool is_winding) {
    m_is_clip = false;
    return Hint(path, mtx, is_winding);
}

bool PathHinter::HintClip(const PathView& path, const Common::Matrix2D& mtx, bool is_winding) {
    m_is_clip = true;
    return Hint(path, mtx, is_winding);
}

bool PathHinter::HintStroke(const PathView& path, const Common::Matrix2D& mtx, double device_width) {
    m_analyser.Analyse(path, mtx, true);
    m_width = device_width;
    return !(m_analyser.GetScore() >= e_max_score) && SnapStroke(m_analyser.GetPath(), m_hinted_points, m_width);
}

bool PathHinter::Hint(const PathView& path, const Common::Matrix2D& mtx, bool is_winding) {
    m_width = 0;
    if (!m_analyser.Analyse(path, mtx, false))
        return false;
    m_box = m_analyser.GetBox();

    if (m_analyser.GetScore() >= e_max_score || (m_analyser.GetSubpathCount() > 1 && !is_winding)) {
        NarrowClipBox();
        return false;
    }
    if (!LoadPoints(m_analyser.GetPath().points))
        return false;
    const bool snap_edges = m_is_clip || (m_box.Width() > e_huge_fill && m_box.Height() > e_huge_fill);
    const bool has_snapped = SnapSubpaths(m_analyser.GetPath().operators, snap_edges);
    if (!AgreeWithMemory() && !has_snapped)
        return false;

    NarrowClipBox();
    m_hinted_points.resize(2 * m_points.size());
    StorePoints(m_hinted_points);
    return true;
}

void PathHinter::SnapCorners(Quad& corners) {
    if (!LoadPoints(corners))
        return;
    m_is_clip = true;
    SnapSubpaths(rectangle_operators, true);
    AgreeWithMemory();
    NarrowClipBox();
    StorePoints(corners);
}

bool PathHinter::LoadPoints(std::span<const double> points) {
    m_points.resize(points.size() / 2);
    for (size_t i = 0; i < points.size(); ++i) {
        const double units = points[i] * e_pixel;
        if (!(std::abs(units) < e_max_units))
            return false;
        m_points[i / 2][i % 2] = static_cast<int32_t>(std::lrint(units));
    }
    m_unsnapped = m_points;
    return true;
}

void PathHinter::StorePoints(std::span<double> points) const {
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = m_points[i / 2][i % 2] * (1.0 / e_pixel);
}

// The first pass snaps the path by itself.

bool PathHinter::SnapSubpaths(std::span<const uint8_t> operators, bool snap_edges) {
    m_rectangles.clear();
    m_kind = operators.size() <= std::size(rectangle_operators) ? e_rectangle : e_polygon;
    bool has_snapped = false;
    for (Cursor cursor; cursor.op < operators.size();)
        has_snapped |= SnapRectangle(operators, cursor) || SnapPolygon(operators, cursor, snap_edges);
    return has_snapped;
}

PathHinter::Box PathHinter::GetUnsnappedRectangle(size_t first) const {
    const Units &a = m_unsnapped[first], &b = m_unsnapped[first + 2];
    return {
        {std::min(a[0], b[0]), std::min(a[1], b[1])},
        {std::max(a[0], b[0]), std::max(a[1], b[1])}
    };
}

/// Moves the four corners from `first` on to those of `box`, each to the one that it stands for.
void PathHinter::SetRectangle(size_t first, const Box& box) {
    const Units* corner = &m_unsnapped[first];
    const bool starts_along_x = corner[0][1] == corner[1][1] && corner[0][0] == corner[3][0];
    for (int axis = 0; axis < 2; ++axis) {
        const bool starts_low = corner[0][axis] <= corner[2][axis];
        const int32_t near = starts_low ? box.low[axis] : box.high[axis];
        const int32_t far = starts_low ? box.high[axis] : box.low[axis];
        const bool changes_first = starts_along_x == (axis == 0);
        m_points[first][axis] = near;
        m_points[first + 1][axis] = changes_first ? far : near;
        m_points[first + 2][axis] = far;
        m_points[first + 3][axis] = changes_first ? near : far;
    }
}

bool PathHinter::SnapRectangle(std::span<const uint8_t> operators, Cursor& cursor) {
    constexpr size_t length = std::size(rectangle_operators);
    if (operators.size() - cursor.op < length ||
        !std::ranges::equal(operators.subspan(cursor.op, length), rectangle_operators))
        return false;
    const Units* p = &m_points[cursor.point];
    const auto is_upright = [p](int a, int b) {
        return p[0][a] == p[1][a] && p[2][a] == p[3][a] && p[1][b] == p[2][b] && p[0][b] == p[3][b];
    };
    if (!is_upright(0, 1) && !is_upright(1, 0))
        return false;

    Box box = GetUnsnappedRectangle(cursor.point);
    const int32_t longer_side = std::max(box.high[0] - box.low[0], box.high[1] - box.low[1]);
    if (longer_side > (m_is_clip ? 0 : e_long_side))
        for (int axis = 0; axis < 2; ++axis)
            SnapExtent(box.low[axis], box.high[axis]);
    if (m_is_clip)
        PullOntoClipBox(box);

    SetRectangle(cursor.point, box);
    m_rectangles.push_back(cursor.point);
    cursor.op += length;
    cursor.point += 4;
    return true;
}

void PathHinter::PullOntoClipBox(Box& box) const {
    const auto pull = [](int32_t& edge, int32_t onto) {
        if (FloorPixel(edge) == onto || FloorPixel(edge) + e_pixel == onto)
            edge = onto;
    };
    for (int axis = 0; axis < 2; ++axis) {
        pull(box.low[axis], m_clip_boxes.back().low[axis]);
        pull(box.high[axis], m_clip_boxes.back().high[axis]);
    }
}

bool PathHinter::SnapPolygon(std::span<const uint8_t> operators, Cursor& cursor, bool snap_edges) {
    m_kind = std::max(m_kind, e_polygon);
    for (; cursor.op < operators.size() && operators[cursor.op] == e_moveto; ++cursor.op)
        ++cursor.point;

    bool has_snapped = false;
    const auto snap_edge = [&](size_t from, size_t to) {
        for (int axis = 0; axis < 2; ++axis) {
            if (m_unsnapped[from][axis] == m_unsnapped[to][axis]) {
                m_points[from][axis] = m_points[to][axis] = RoundPixel(m_unsnapped[to][axis]);
                has_snapped = true;
            }
        }
    };

    snap_edges = snap_edges && cursor.point > 0;
    const size_t start = cursor.point - 1;
    while (cursor.op < operators.size() && operators[cursor.op] != e_moveto) {
        const uint8_t op = operators[cursor.op++];
        if (op == e_cubicto || op == e_conicto)
            m_kind = e_curved;
        else if (snap_edges)
            snap_edge(cursor.point - 1, op == e_closepath ? start : cursor.point);
        cursor.point += PathData::CoordinateCount(op) / 2;
        if (op == e_closepath)
            break;
    }
    return has_snapped;
}

// The second pass makes it agree with the paths before it: a coordinate goes where it went the first time.

std::optional<int32_t> PathHinter::Resolve(int axis, int32_t unsnapped, int32_t snapped) {
    if (const std::optional<int32_t> earlier = m_memory[axis].Find(unsnapped))
        return earlier;
    if (snapped == unsnapped)
        return std::nullopt;
    m_memory[axis].Store(unsnapped, snapped);
    return snapped;
}

bool PathHinter::AgreeWithMemory() {
    Box bounds{
        {INT32_MAX, INT32_MAX},
        {INT32_MIN, INT32_MIN}
    };
    const auto include = [&bounds](const Units& point) {
        for (int axis = 0; axis < 2; ++axis) {
            bounds.low[axis] = std::min(bounds.low[axis], point[axis]);
            bounds.high[axis] = std::max(bounds.high[axis], point[axis]);
        }
    };

    m_unresolved.clear();
    bool has_moved = false, has_resolved = false;
    auto rectangle = m_rectangles.begin();
    for (size_t i = 0; i < m_points.size();) {
        if (rectangle != m_rectangles.end() && *rectangle == i) {
            AgreeRectangle(*rectangle++);
            include(m_points[i]);
            include(m_points[i + 2]);
            i += 4;
        } else {
            include(m_points[i]);
            has_moved |= m_points[i] != m_unsnapped[i];
            has_resolved |= AgreePoint(i++);
        }
    }

    // A point may share a coordinate with one that was snapped later in the same path.
    if (has_moved)
        for (const size_t i : m_unresolved)
            for (int axis = 0; axis < 2; ++axis)
                m_points[i][axis] = m_memory[axis].Find(m_unsnapped[i][axis]).value_or(m_unsnapped[i][axis]);

    constexpr double unit = 1.0 / e_pixel;
    m_box = {bounds.low[0] * unit, bounds.low[1] * unit, bounds.high[0] * unit, bounds.high[1] * unit};
    return has_resolved;
}

/// Returns whether either coordinate is known.
bool PathHinter::AgreePoint(size_t index) {
    const Box& clip = m_clip_boxes.back();
    int resolved_count = 0;
    for (int axis = 0; axis < 2; ++axis) {
        int32_t& value = m_points[index][axis];
        if (const std::optional<int32_t> agreed = Resolve(axis, m_unsnapped[index][axis], value)) {
            ++resolved_count;
            if (!m_is_clip || (value != clip.low[axis] && value != clip.high[axis]))
                value = *agreed;
        }
    }
    if (resolved_count < 2)
        m_unresolved.push_back(index);
    return resolved_count > 0;
}

void PathHinter::AgreeRectangle(size_t first) {
    const Box unsnapped = GetUnsnappedRectangle(first);
    const Box& clip = m_clip_boxes.back();
    Box box;
    for (int axis = 0; axis < 2; ++axis) {
        const auto agree = [&](int32_t original, int32_t snapped, int32_t clip_edge) {
            const int32_t agreed = Resolve(axis, original, snapped).value_or(snapped);
            return snapped == clip_edge ? snapped : agreed;
        };
        const auto [low, high] = std::minmax(m_points[first][axis], m_points[first + 2][axis]);
        box.low[axis] = agree(unsnapped.low[axis], low, clip.low[axis]);
        box.high[axis] = agree(unsnapped.high[axis], high, clip.high[axis]);
        if (box.high[axis] <= box.low[axis]) {
            box.low[axis] = low;
            box.high[axis] = high;
        }
    }
    SetRectangle(first, box);
}

void PathHinter::NarrowClipBox() {
    if (!m_is_clip)
        return;
    const auto to_units = [](double c) { return Common::SaturateCast<int32_t>(std::nearbyint(c) * e_pixel); };
    Box& top = m_clip_boxes.back();
    top.low = {std::max(top.low[0], to_units(m_box.x1)), std::max(top.low[1], to_units(m_box.y1))};
    top.high = {std::min(top.high[0], to_units(m_box.x2)), std::min(top.high[1], to_units(m_box.y2))};
}

}  // namespace vnx::PDF
