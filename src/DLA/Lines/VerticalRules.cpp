#include "DLA/Lines/VerticalRules.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Common/PlaneGeometry.h"
#include "DLA/Geometry.h"

namespace vnx::DLA {

VerticalRules::VerticalRules(const Grouping<PathSegment>& lines)
    : VerticalRules(lines, {std::numeric_limits<double>::lowest(), std::numeric_limits<double>::lowest(),
                            std::numeric_limits<double>::max(), std::numeric_limits<double>::max()}) {}

VerticalRules::VerticalRules(const Grouping<PathSegment>& lines, const CommonRect& within) {
    for (const PathSegment& line : lines)
        if (line.m_kind == Region::e_vertical && within.ContainsRect(line.m_bbox))
            m_rules.push_back(line.m_bbox);
    std::ranges::sort(m_rules, {}, &CommonRect::x1);
}

bool VerticalRules::Separate(const CommonRect& a, const CommonRect& b, double min_height) const {
    Point from = Midpoint({a.x1, a.y1}, {a.x2, a.y2}), to = Midpoint({b.x1, b.y1}, {b.x2, b.y2});
    if (from.x > to.x)
        std::swap(from, to);
    for (auto rule = std::ranges::upper_bound(m_rules, from.x, {}, &CommonRect::x1);
         rule != m_rules.end() && rule->x1 < to.x; ++rule)
        if (rule->Height() >= min_height &&
            SegmentDistance(from, to, {rule->x1, rule->y1}, {rule->x2, rule->y2}) < 1e-6)
            return true;
    return false;
}

}  // namespace vnx::DLA
