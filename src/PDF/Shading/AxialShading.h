#pragma once

#include "PDF/Shading/GradientShading.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Shd {

/// Type 2: the parameter runs along an axis.
class AxialShading final : public GradientShading {
public:
    using GradientShading::GradientShading;

    std::array<double, 4> GetAxis() const override { return ReadNumbers<4>(*GetSDFObj()->GetValue("Coords")); }
};

}  // namespace vnx::PDF::Shd
