#pragma once

#include <cstdint>
#include <vector>

namespace vnx::PDF {

/// How the pixels of an image are combined where they are not the size of the device's.
struct SamplingRules {
    /// Beyond this magnification, pixels show as blocks unless they are to be interpolated.
    static constexpr double e_most_smoothed_scale = 2;
    /// A filter spans no more pixels than this, however far the image is reduced.
    static constexpr double e_max_radius = 200;

    /// `step` is the number of image pixels for each device pixel. 0: the nearest pixel; 1: bilinear; more: all pixels
    /// within that distance count, the nearer the more.
    double GetRadius(double step) const {
        if (step * e_most_smoothed_scale < 1)
            return interpolates ? 1 : 0;
        // Up to two pixels a step, bilinear sampling still sees them all.
        return step > (resamples ? 1 : 2) ? (step < e_max_radius ? step : e_max_radius) : 1;
    }

    bool interpolates = false;
    bool resamples = false;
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

/// `weight` of 256 parts from `a`, the rest from `b`. `out` may be `a`.
inline void LerpRows(int weight, const uint8_t* a, const uint8_t* b, size_t size, uint8_t* out) {
    const uint16_t of_a = static_cast<uint16_t>(weight), of_b = static_cast<uint16_t>(256 - weight);
    for (size_t i = 0; i < size; ++i)
        out[i] = static_cast<uint8_t>(static_cast<uint16_t>(a[i] * of_a + b[i] * of_b + 128) >> 8);
}

}  // namespace vnx::PDF
