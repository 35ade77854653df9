#include "PDF/Redact/Coverage.h"

#include <algorithm>
#include <cmath>

#include "Common/Boxes.h"

namespace vnx::PDF::Redact {

using Common::CombinePolygons;
using Common::Outlines;
using Common::PolygonOperation;

namespace {

/// Far beyond the largest page, and near enough for exact points.
constexpr CommonRect e_surroundings{-1e5, -1e5, 1e5, 1e5};

struct Overlap {
    Overlap(const CommonRect& box, const CommonRect& area) {
        const CommonRect both{std::max(box.x1, area.x1), std::max(box.y1, area.y1), std::min(box.x2, area.x2),
                              std::min(box.y2, area.y2)};
        exists = HasArea(box) ? HasArea(both) : BoxesTouch(box, area);
        is_whole = exists && both.ApproxEqual(box);
        const double width_share = box.x2 > box.x1 ? (both.x2 - both.x1) / (box.x2 - box.x1) : 1;
        const double height_share = box.y2 > box.y1 ? (both.y2 - both.y1) / (box.y2 - box.y1) : 1;
        share = std::min(width_share, height_share);
    }

    bool exists, is_whole;
    double share;  ///< of the width or height, whichever is less
};

bool IsFinite(const CommonRect& box) { return std::isfinite(box.x1 + box.y1 + box.x2 + box.y2); }

std::vector<Point> GetCorners(const CommonRect& rect) {
    return {
        {rect.x1, rect.y1},
        {rect.x2, rect.y1},
        {rect.x2, rect.y2},
        {rect.x1, rect.y2}
    };
}

}  // namespace

std::vector<CommonRect> ListAreas(const std::vector<Redactor::Redaction>& redactions) {
    std::vector<CommonRect> areas;
    for (const auto& redaction : redactions)
        areas.push_back(redaction.bbox);
    return areas;
}

AreaFinder::Grid::Grid(const std::vector<Redactor::Redaction>& redactions) : m_areas(ListAreas(redactions)) {
    constexpr int e_max_side = 300, e_many_cells = 16;
    if (m_areas.empty())
        return;
    m_extent = m_areas[0];
    for (const CommonRect& area : m_areas)
        m_extent = UniteBoxes(m_extent, area);
    m_side = std::clamp(static_cast<int>(std::sqrt(m_areas.size())), 1, e_max_side);
    m_cells.resize(size_t(m_side) * m_side);
    for (uint32_t i = 0; i < m_areas.size(); ++i) {
        const Cells cells = FindCells(m_areas[i]);
        if ((cells.last_column - cells.first_column + 1) * (cells.last_row - cells.first_row + 1) > e_many_cells) {
            m_wide.push_back(i);
            continue;
        }
        for (int row = cells.first_row; row <= cells.last_row; ++row)
            for (int column = cells.first_column; column <= cells.last_column; ++column)
                m_cells[size_t(row) * m_side + column].push_back(i);
    }
}

AreaFinder::Grid::Cells AreaFinder::Grid::FindCells(const CommonRect& box) const {
    const auto find = [this](double position, double start, double length) {
        return length > 0 ? static_cast<int>(std::clamp((position - start) / length * m_side, 0.0, m_side - 1.0)) : 0;
    };
    return {find(box.x1, m_extent.x1, m_extent.Width()), find(box.x2, m_extent.x1, m_extent.Width()),
            find(box.y1, m_extent.y1, m_extent.Height()), find(box.y2, m_extent.y1, m_extent.Height())};
}

std::vector<CommonRect> AreaFinder::Grid::FindNear(const CommonRect& box) const {
    if (m_areas.empty() || !BoxesTouch(box, m_extent))
        return {};
    std::vector<uint32_t> numbers = m_wide;
    const Cells cells = FindCells(box);
    for (int row = cells.first_row; row <= cells.last_row; ++row)
        for (int column = cells.first_column; column <= cells.last_column; ++column) {
            const std::vector<uint32_t>& cell = m_cells[size_t(row) * m_side + column];
            numbers.insert(numbers.end(), cell.begin(), cell.end());
        }
    std::ranges::sort(numbers);
    numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());

    std::vector<CommonRect> near;
    for (const uint32_t number : numbers)
        if (BoxesTouch(box, m_areas[number]))
            near.push_back(m_areas[number]);
    return near;
}

AreaFinder::AreaFinder(const PageRedactions& redactions)
    : m_removed(redactions.positive), m_kept(redactions.negative), m_removes_rest(!redactions.negative.empty()) {}

Areas AreaFinder::FindNear(const CommonRect& box) const {
    const CommonRect normalized = box.Normalized();
    return {m_removed.FindNear(normalized), m_kept.FindNear(normalized), m_removes_rest};
}

RedactionCoverage ClassifyBox(const CommonRect& unordered_box, const Areas& areas) {
    const CommonRect box = unordered_box.Normalized();
    if (!IsFinite(box))
        return e_covered;
    bool is_touched = false;
    for (const CommonRect& area : areas.removed) {
        const Overlap overlap(box, area);
        if (overlap.is_whole)
            return e_covered;
        is_touched |= overlap.exists;
    }
    if (!areas.removes_rest)
        return is_touched ? e_partial : e_untouched;

    bool is_kept = false;
    for (const CommonRect& area : areas.kept) {
        const Overlap overlap(box, area);
        if (overlap.is_whole && !is_touched)
            return e_untouched;
        is_kept |= overlap.exists;
    }
    return is_kept ? e_partial : e_covered;
}

bool IsCharRemoved(std::span<const CommonRect> boxes, const AreaFinder& finder) {
    constexpr double least_removed_share = 0.3, least_kept_share = 0.7;
    bool is_kept = false;
    for (const CommonRect& unordered_box : boxes) {
        const CommonRect box = unordered_box.Normalized();
        if (!IsFinite(box))
            return true;
        const auto lies_in = [&](const std::vector<CommonRect>& areas, double least_share) {
            return std::ranges::any_of(areas, [&](const CommonRect& area) {
                const Overlap overlap(box, area);
                return overlap.exists && overlap.share >= least_share;
            });
        };
        const Areas near = finder.FindNear(box);
        if (lies_in(near.removed, least_removed_share))
            return true;
        is_kept = is_kept || !near.removes_rest || lies_in(near.kept, least_kept_share);
    }
    return !is_kept;
}

Outlines GetOutlines(const std::vector<CommonRect>& areas) {
    Outlines outlines;
    for (const CommonRect& area : areas)
        outlines.push_back(GetCorners(area));
    return CombinePolygons(PolygonOperation::e_union, outlines, {});
}

Outlines MapOutlines(Outlines outlines, const Common::Matrix2D& matrix) {
    for (std::vector<Point>& outline : outlines)
        for (Point& point : outline)
            point = matrix.Mult(point);
    return outlines;
}

Outlines GetKeptArea(const Areas& areas) {
    const Outlines allowed = areas.removes_rest ? GetOutlines(areas.kept) : Outlines{GetCorners(e_surroundings)};
    return CombinePolygons(PolygonOperation::e_difference, allowed, GetOutlines(areas.removed));
}

PathData ToPath(const Outlines& outlines) {
    PathData path;
    for (const std::vector<Point>& outline : outlines) {
        if (outline.empty())
            continue;
        path.MoveTo(outline.front().x, outline.front().y);
        for (size_t i = 1; i < outline.size(); ++i)
            path.LineTo(outline[i].x, outline[i].y);
        path.Close();
    }
    return path;
}

}  // namespace vnx::PDF::Redact
