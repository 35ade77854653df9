#pragma once

#include <cstdint>
#include <vector>

namespace vnx::PDF {

/// How the pixels of an image are combined where they are not the size of the device's.
struct SamplingRules {
    /// A filter spans no more pixels than this, however far the image is reduced.
    static constexpr double e_max_radius = 200;

    /// `step` is the number of image pixels for each device pixel. Magnified more than twice, they show as blocks.
    bool TakesNearest(double step) const { return step < 0.5 && !interpolates; }

    bool interpolates = false;
    bool resamples = false;  ///< Reduces with a wide, soft filter.
};

/// Computes device pixels from the pixels of one mip level. Edge pixels repeat outward. Threads may share it.
class SliceSampler {
public:
    /// What each thread brings along.
    struct Scratch {
        std::vector<uint8_t> row;
        std::vector<uint32_t> sums;
    };

    virtual ~SliceSampler() = default;

    /// Writes `length` pixels from (x, y), with the channels of the level.
    virtual void Sample(int x, int y, int length, uint8_t* out, Scratch& scratch) const = 0;
    /// Whether row `y` is known to come out as the one above it.
    virtual bool RepeatsRowAbove(int /*y*/) const { return false; }
};

}  // namespace vnx::PDF
