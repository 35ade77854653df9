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

enum RedactionCoverage {
    e_untouched,
    e_partial,  ///< to be cut
    e_covered,
};

/// A box without width or height is touched where it touches; what isn't finite is covered.
RedactionCoverage ClassifyBox(const CommonRect& box, const PageRedactions& redactions);
/// For a character with these boxes, such as that of its font's metrics and that of its ink. Slight overlaps with one
/// of them don't count.
bool IsCharRemoved(std::span<const CommonRect> boxes, const PageRedactions& redactions);

Common::Outlines GetOutlines(const std::vector<Redactor::Redaction>& redactions);
Common::Outlines MapOutlines(Common::Outlines outlines, const Common::Matrix2D& matrix);
/// All of the page and its surroundings that stays.
Common::Outlines GetKeptArea(const PageRedactions& redactions);
PathData ToPath(const Common::Outlines& outlines);

}  // namespace vnx::PDF::Redact
