/*
 * Fills runs of device pixels from an image slice under a matrix. The constructor inverts the
 * matrix and derives a radius for each image axis from the distance that one device pixel covers
 * there; Sample leads each pixel centre back and takes the nearest pixel, a bilinear mix or a
 * weighted mean of a larger window. No member changes after construction.
 */
#include "PDF/Render/PDFAGG/Images/AffineSampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Common/WithConstant.h"
#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

/// Not-a-number gives 0.
double ClampFromZero(double value, double most) { return value > 0 ? std::min(value, most) : 0; }

/// 0: the nearest pixel; 1: bilinear; more: all pixels within that distance count, the nearer the more.
double GetRadius(double step, const SamplingRules& rules) {
    // Where the nearest pixel is not asked for, a step of 1.5 gives a radius of 1.5 when
    // resampling and 1 otherwise.
    if (rules.TakesNearest(step))
        return 0;
    // Up to two pixels a step, bilinear sampling still sees them all.
    return step > (rules.resamples ? 1 : 2) ? std::min(step, SamplingRules::e_max_radius) : 1;
}

}  // namespace

AffineSampler::AffineSampler(const ImageSlice& slice, const Common::Matrix2D& mtx, const SamplingRules& rules)
    : m_slice(slice),
      m_inverse(mtx.Inverse()),
      m_x_radius(GetRadius(std::hypot(m_inverse.m_a, m_inverse.m_c), rules)),
      m_y_radius(GetRadius(std::hypot(m_inverse.m_b, m_inverse.m_d), rules)) {
    // From here on both radii are at least 1, even if one axis alone asked for the nearest pixel.
    // Sample relies on this when it looks only at the larger one.
    if (m_x_radius == 0 && m_y_radius == 0)
        return;
    // Holds the work for each pixel: the product of the radii is brought down to e_max_radius by
    // shrinking both alike. Radii of e_max_radius and 4 have an excess of 2, which leaves half the
    // maximum and 2.
    const double excess = std::sqrt(std::max(1.0, m_x_radius * m_y_radius / SamplingRules::e_max_radius));
    m_x_radius = std::max(1.0, m_x_radius / excess);
    m_y_radius = std::max(1.0, m_y_radius / excess);
}

inline Point AffineSampler::Locate(int x, int y) const {
    const Point at = m_inverse.Mult(Point{x + 0.5, y + 0.5});
    return {ClampFromZero(at.x - 0.5, m_slice.width - 1), ClampFromZero(at.y - 0.5, m_slice.rows - 1)};
}

void AffineSampler::SampleNearest(Point at, auto channels, uint8_t* out) const {
    // Locate gives no negative values, so adding a half and cutting off rounds to the nearest; the
    // last centre still gives the last column.
    const size_t column = static_cast<int>(at.x + 0.5);
    std::memcpy(out, m_slice.Row(static_cast<int>(at.y + 0.5)) + column * channels, channels);
}

void AffineSampler::SampleBilinear(Point at, auto channels, uint8_t* out) const {
    // Fixed point with 8 fraction bits: 3.25 becomes 832, which is column 3 with a weight of 64
    // for its right neighbour and 192 for itself.
    const int64_t x = static_cast<int64_t>(at.x * 256), y = static_cast<int64_t>(at.y * 256);
    const int right = x & 255, down = y & 255;
    const uint8_t* upper = m_slice.Row(static_cast<int>(y >> 8)) + (x >> 8) * channels;
    // A neighbour without weight may lie outside.
    const uint8_t* lower = upper + (down ? m_slice.stride : 0);
    const int next = right ? static_cast<int>(channels) : 0;
    for (int i = 0; i < channels; ++i) {
        const int above = upper[i] * (256 - right) + upper[i + next] * right;
        const int below = lower[i] * (256 - right) + lower[i + next] * right;
        // The four weights add up to 65536, so the shift by 16 divides by their sum and 0x8000
        // rounds.
        out[i] = static_cast<uint8_t>((above * (256 - down) + below * down + 0x8000) >> 16);
    }
}

void AffineSampler::Resample(Point at, auto channels, uint8_t* out) const {
    // The window holds just the pixels with a weight above zero, but for rounding. At 5.3 with a
    // radius of 2 it runs from 4, which weighs 0.7, to 7, which weighs 0.3.
    const int left = static_cast<int>(std::max(0.0, at.x + 1 - m_x_radius));
    const int right = static_cast<int>(std::min<double>(at.x + m_x_radius, m_slice.width - 1));
    const int top = static_cast<int>(std::max(0.0, at.y + 1 - m_y_radius));
    const int bottom = static_cast<int>(std::min<double>(at.y + m_y_radius, m_slice.rows - 1));
    double sums[e_max_colorants + 1], total = 0;
    std::fill_n(sums, static_cast<int>(channels), 0);
    for (int y = top; y <= bottom; ++y) {
        const double row_weight = std::max(0.0, m_y_radius - std::abs(y - at.y));
        const uint8_t* in = m_slice.Row(y) + static_cast<size_t>(left) * channels;
        for (int x = left; x <= right; ++x, in += channels) {
            const double weight = row_weight * std::max(0.0, m_x_radius - std::abs(x - at.x));
            total += weight;
            for (int i = 0; i < channels; ++i)
                sums[i] += in[i] * weight;
        }
    }
    // Dividing by the weights actually used makes up for a window cut off at the image's edge. The
    // total is not zero, since the pixel nearest to the point lies within half a pixel and the
    // radii are at least 1.
    for (int i = 0; i < channels; ++i)
        out[i] = static_cast<uint8_t>(sums[i] / total + 0.5);
}

void AffineSampler::Sample(int x, int y, int length, uint8_t* out, Scratch&) const {
    const AffineSampler self = *this;  // in registers: a store through `out` might change any member
    const double radius = std::max(m_x_radius, m_y_radius);
    Common::WithConstant<1, 3, 4>(m_slice.channels, [&](auto channels) {
        for (int i = 0; i < length; ++i, out += channels) {
            const Point at = self.Locate(x + i, y);
            if (radius == 1)
                self.SampleBilinear(at, channels, out);
            else if (radius == 0)
                self.SampleNearest(at, channels, out);
            else
                self.Resample(at, channels, out);
        }
    });
}

}  // namespace vnx::PDF
