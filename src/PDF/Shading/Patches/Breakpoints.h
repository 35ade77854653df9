#pragma once

#include <vector>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Shading/MeshRequest.h"
#include "PDF/Shading/Patches/ShadingPatch.h"

namespace vnx::PDF::Shd {

/// Colours that differ by no more than this count as one.
inline constexpr double e_color_tolerance = 1.0 / 128;

/// The parameters at which a patch is cut into a grid of cells; each list ascends from 0 to 1.
struct Breakpoints {
    std::vector<double> u = {0, 1};
    std::vector<double> v = {0, 1};

    /// Halves the longest intervals of the shorter list until both are equally long.
    void Equalize();
};

/// Breakpoints between which the four sides of the patch are nearly straight and run at a nearly even pace, and between
/// which the colour of a side that has shrunk to a point hardly changes. Neither list grows beyond `max_count`.
/// `color_space` is that of the patch's colours.
Breakpoints SubdividePatchEdges(const ShadingPatch& patch, const ColorSpace& color_space, const MeshRequest& request,
                                size_t max_count);

}  // namespace vnx::PDF::Shd
