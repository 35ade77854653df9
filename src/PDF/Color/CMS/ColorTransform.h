#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "PDF/Color/CMS/ColorProfile.h"

namespace vnx::CMS {

/// From one profile to another, at 8 bits and with perceptual intent. Threads may share it without a lock.
/// As bytes, Lab has L* over 0 to 255, and a* and b* with 128 added.
class ColorTransform {
public:
    /// Null if the profiles can't be joined.
    static std::shared_ptr<const ColorTransform> Create(const ColorProfile& from, const ColorProfile& to);

    ColorTransform(const ColorTransform&) = delete;
    ColorTransform& operator=(const ColorTransform&) = delete;
    ~ColorTransform();

    /// One colour with components in [0, 1]; others are clamped. `in` and `out` may be the same.
    void Transform(const double* in, double* out) const;
    /// `in` and `out` may be the same unless a pixel grows.
    void Transform(const uint8_t* in, size_t pixel_count, uint8_t* out) const;

private:
    ColorTransform(int in_channels, int out_channels) : m_in_channels(in_channels), m_out_channels(out_channels) {}

    void* mp_handle = nullptr;
    int m_in_channels, m_out_channels;
};

using TransformPtr = std::shared_ptr<const ColorTransform>;

}  // namespace vnx::CMS
