#pragma once

#include "PDF/Optimizer.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF::Optimize {

/// Scales and encodes an image as the settings for its kind ask. `size` is that at which it is shown, in points. The
/// new image takes the object number of the old one, which stays when it is smaller.
void ReduceImage(SDF::Obj& image, double size, const OptimizerSettings& settings);

}  // namespace vnx::PDF::Optimize
