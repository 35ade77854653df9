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

    /// Whether one crosses the way from the middle of a box to the middle of another on its right.
    bool Separate(const CommonRect& left, const CommonRect& right) const;

private:
    std::vector<CommonRect> m_rules;  ///< From left to right.
};

}  // namespace vnx::DLA
