#pragma once

#include <span>
#include <vector>

#include "Common/Matrix2D.h"
#include "Common/Polygon.h"
#include "PDF/PathData.h"
#include "PDF/Redactor.h"

namespace vnx::PDF::Redact {

/// What is asked for one page, in its default user space.
struct PageRedactions {
    std::vector<Redactor::Redaction> positive, negative;
    std::vector<CommonRect> regions;  ///< where content was removed
};

std::vector<CommonRect> ListAreas(const std::vector<Redactor::Redaction>& redactions);

/// The areas of a page's redactions that lie near something.
struct Areas {
    std::vector<CommonRect> removed, kept;
    bool removes_rest = false;  ///< all that lies in none of the kept ones, if there is any on the page
};

/// Finds areas by where they lie: a frequent word has ten thousands of them.
class AreaFinder {
public:
    explicit AreaFinder(const PageRedactions& redactions);

    /// Those that touch the box, in the order of the redactions.
    Areas FindNear(const CommonRect& box) const;

private:
    /// The page in cells, each with the areas that reach into it.
    class Grid {
    public:
        explicit Grid(const std::vector<Redactor::Redaction>& redactions);
        std::vector<CommonRect> FindNear(const CommonRect& box) const;

    private:
        struct Cells {
            int first_column, last_column, first_row, last_row;
        };

        Cells FindCells(const CommonRect& box) const;

        std::vector<CommonRect> m_areas;
        std::vector<uint32_t> m_wide;  ///< those that reach into many cells
        CommonRect m_extent;
        int m_side = 1;  ///< in cells
        std::vector<std::vector<uint32_t>> m_cells;
    };

    Grid m_removed, m_kept;
    bool m_removes_rest;
};

enum RedactionCoverage {
    e_untouched,
    e_partial,  ///< to be cut
    e_covered,
};

/// A box without width or height is touched where it touches; what isn't finite is covered.
RedactionCoverage ClassifyBox(const CommonRect& box, const Areas& areas);
inline RedactionCoverage ClassifyBox(const CommonRect& box, const AreaFinder& areas) {
    return ClassifyBox(box, areas.FindNear(box));
}
/// For a character with these boxes, such as that of its font's metrics and that of its ink. Slight overlaps with one
/// of them don't count.
bool IsCharRemoved(std::span<const CommonRect> boxes, const AreaFinder& areas);

Common::Outlines GetOutlines(const std::vector<CommonRect>& areas);
Common::Outlines MapOutlines(Common::Outlines outlines, const Common::Matrix2D& matrix);
/// All of the page and its surroundings that stays.
Common::Outlines GetKeptArea(const Areas& areas);
PathData ToPath(const Common::Outlines& outlines);

}  // namespace vnx::PDF::Redact
