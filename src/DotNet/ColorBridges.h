#pragma once

#include "DotNet/Bridges.h"
#include "DotNet/FilterBridges.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Function/Function.h"
#include "PDF/Shading/PatternColor.h"
#include "PDF/Shading/Shading.h"

/// What members of C# do beyond passing a call on, for colours.
namespace vnx::DotNet {

inline PDF::ColorPt GetInitColor(const PDF::ColorSpace& space) {
    PDF::ColorPt color;
    space.InitColor(color);
    return color;
}

/// The lowest value of each component, then the range of each.
inline std::vector<double> GetRanges(const PDF::ColorSpace& space) {
    std::vector<double> low, range;
    space.InitComponentRanges(low, range);
    low.insert(low.end(), range.begin(), range.end());
    return low;
}

inline PDF::ColorPt Convert(const PDF::ColorSpace& space,
                            void (PDF::ColorSpace::*convert)(const PDF::ColorPt&, PDF::ColorPt&) const,
                            const PDF::ColorPt& color) {
    PDF::ColorPt converted;
    (space.*convert)(color, converted);
    return converted;
}

inline std::vector<double> Evaluate(const PDF::Function& function, std::span<const double> values) {
    VNX_CHECK(values.size() >= static_cast<size_t>(function.GetInputCardinality()), "The function takes more values");
    std::vector<double> results(function.GetOutputCardinality());
    function.Eval(values.data(), results.data());
    return results;
}

template <class... Parameters>
PDF::ColorPt GetShadingColor(const PDF::Shading& shading, Parameters... parameters) {
    PDF::ColorPt color;
    shading.GetColor(parameters..., color);
    return color;
}

}  // namespace vnx::DotNet
