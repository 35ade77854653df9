#pragma once

#include <vector>

#include "PDF/Optimizer.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF::Optimize {

struct ImageToReduce {
    SDF::Obj* image;
    double size;  ///< at which it is shown, in points
};

/// Scales and encodes images as the settings for their kinds ask, several at once. A new image takes the object number
/// of the old one, which stays when it is smaller.
void ReduceImages(std::vector<ImageToReduce> images, const OptimizerSettings& settings);

}  // namespace vnx::PDF::Optimize
