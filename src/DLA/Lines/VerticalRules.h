#pragma once

#include <vector>

#include "DLA/Grouping.h"
#include "DLA/Regions/Graphics.h"

namespace vnx::DLA {

/// The vertical rules of a page, which keep apart what stands on both sides.
class VerticalRules {
public:
    explicit VerticalRules(const Grouping<PathSegment>& lines);
    /// Only those that lie in a box.
    VerticalRules(const Grouping<PathSegment>& lines, const CommonRect& within);

    /// Whether one that is no lower crosses the way from the middle of a box to the middle of another.
    bool Separate(const CommonRect& a, const CommonRect& b, double min_height = 0) const;

private:
    std::vector<CommonRect> m_rules;  ///< From left to right.
};

}  // namespace vnx::DLA
