#pragma once

#include <optional>

#include "PDF/Element.h"
#include "PDF/Redact/Coverage.h"

namespace vnx::PDF::Redact {

/// What redactions leave of a path, in its own space.
struct PathRemainder {
    struct Line {
        PathData path;
        double start;  ///< how far along the old line it begins, where the dashes go on
    };

    bool is_whole = false;         ///< nothing is touched, and the rest is empty
    std::optional<PathData> area;  ///< none where the old one does
    std::optional<PathData> clip;
    std::vector<Line> lines;
};

/// How far the ink of the path's lines reaches on the page.
double GetReach(const Element& path);

/// `areas` are those near the path, with its ink. Its transform must have an inverse.
PathRemainder CutPath(const Element& path, const Areas& areas);

}  // namespace vnx::PDF::Redact
