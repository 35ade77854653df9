#include "DLA/Lines/VerticalRules.h"

#include <algorithm>
#include <limits>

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

bool VerticalRules::Separate(const CommonRect& left, const CommonRect& right) const {
    const Point from = Midpoint({left.x1, left.y1}, {left.x2, left.y2});
    const Point to = Midpoint({right.x1, right.y1}, {right.x2, right.y2});
    for (auto rule = std::ranges::upper_bound(m_rules, from.x, {}, &CommonRect::x1);
         rule != m_rules.end() && rule->x1 < to.x; ++rule)
        if (SegmentDistance(from, to, {rule->x1, rule->y1}, {rule->x2, rule->y2}) < 1e-6)
            return true;
    return false;
}

}  // namespace vnx::DLA
