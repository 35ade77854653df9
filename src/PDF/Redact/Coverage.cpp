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

RedactionCoverage ClassifyBox(const CommonRect& unordered_box, const PageRedactions& redactions) {
    const CommonRect box = unordered_box.Normalized();
    if (!IsFinite(box))
        return e_covered;
    bool is_touched = false;
    for (const auto& redaction : redactions.positive) {
        const Overlap overlap(box, redaction.bbox);
        if (overlap.is_whole)
            return e_covered;
        is_touched |= overlap.exists;
    }
    if (redactions.negative.empty())
        return is_touched ? e_partial : e_untouched;

    bool is_kept = false;
    for (const auto& redaction : redactions.negative) {
        const Overlap overlap(box, redaction.bbox);
        if (overlap.is_whole && !is_touched)
            return e_untouched;
        is_kept |= overlap.exists;
    }
    return is_kept ? e_partial : e_covered;
}

bool IsCharRemoved(std::span<const CommonRect> boxes, const PageRedactions& redactions) {
    constexpr double least_removed_share = 0.3, least_kept_share = 0.7;
    const auto lies_in = [&](const std::vector<Redactor::Redaction>& areas, double least_share) {
        return std::ranges::any_of(areas, [&](const Redactor::Redaction& area) {
            return std::ranges::any_of(boxes, [&](const CommonRect& box) {
                const Overlap overlap(box.Normalized(), area.bbox);
                return overlap.exists && overlap.share >= least_share;
            });
        });
    };
    return !std::ranges::all_of(boxes, IsFinite) || lies_in(redactions.positive, least_removed_share) ||
           (!redactions.negative.empty() && !lies_in(redactions.negative, least_kept_share));
}

Outlines GetOutlines(const std::vector<Redactor::Redaction>& redactions) {
    Outlines outlines;
    for (const auto& redaction : redactions)
        outlines.push_back(GetCorners(redaction.bbox));
    return CombinePolygons(PolygonOperation::e_union, outlines, {});
}

Outlines MapOutlines(Outlines outlines, const Common::Matrix2D& matrix) {
    for (std::vector<Point>& outline : outlines)
        for (Point& point : outline)
            point = matrix.Mult(point);
    return outlines;
}

Outlines GetKeptArea(const PageRedactions& redactions) {
    const Outlines allowed =
        redactions.negative.empty() ? Outlines{GetCorners(e_surroundings)} : GetOutlines(redactions.negative);
    return CombinePolygons(PolygonOperation::e_difference, allowed, GetOutlines(redactions.positive));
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
