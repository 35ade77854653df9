#pragma once

#include "PDF/Shading/GradientShading.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Shd {

/// Type 3: the parameter runs from one circle to another.
class RadialShading final : public GradientShading {
public:
    using GradientShading::GradientShading;

    std::array<double, 6> GetCircles() const override { return ReadNumbers<6>(*GetSDFObj()->GetValue("Coords")); }
};

}  // namespace vnx::PDF::Shd
