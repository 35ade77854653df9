#pragma once

#include <cstdint>

#include "PDF/Shading/Patches/PatchGrid.h"

/// Where a patch folds over itself, the part with the larger v lies on top; at equal v, that with the larger u.
namespace vnx::PDF::Shd {

/// Whether two of some sampled curves of constant v cross, or two of constant u.
bool IsFolded(const ShadingPatch& patch);

/// Brings the cells into an order in which they can be painted over each other. Cells that show and overlap, though
/// neither lies wholly after the other in v, are split until they are as small as the tolerance, or `work_left` (in
/// comparisons of cells) is used up.
void ResolveFolds(PatchGrid& grid, const MeshRequest& request, int64_t& work_left);

}  // namespace vnx::PDF::Shd
