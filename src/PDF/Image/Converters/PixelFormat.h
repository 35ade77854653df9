#pragma once

#include <optional>
#include <vector>

#include "PDF/Color/DeviceModel.h"
#include "PDF/Image/SampleConverters.h"

namespace vnx::PDF {

/// What the samples of an image mean, and the pixels that they are to become.
struct PixelFormat {
    /// Throws for samples that can't be understood.
    PixelFormat(PixelLayout layout, const ImageSamples& samples, bool clear_masked);

    /// Whether the colour key hides the pixel whose raw samples `get_sample(component)` gives.
    template <class GetSample>
    bool IsHidden(GetSample get_sample) const {
        for (size_t i = 0; i < color_key.size() / 2; ++i)
            if (const int sample = get_sample(i); sample < color_key[2 * i] || sample > color_key[2 * i + 1])
                return false;
        return !color_key.empty();
    }

    /// Puts colours of `channels` bytes into the order of the layout, and makes them opaque.
    /// `colors` may be `out` if HasSameSize().
    void Arrange(const uint8_t* colors, size_t count, uint8_t* out) const;
    bool HasSameSize() const { return channels == pixel_bytes; }
    void Hide(uint8_t* pixel) const;

    ColorSpace space;
    int components;
    /// For each component, what the smallest sample stands for and how much more the largest.
    std::vector<double> decode_low, decode_range;
    bool has_decode;
    std::vector<int> color_key;  ///< two bounds for each component; empty in a layout without alpha

    PixelLayout layout;
    std::optional<Color::DeviceModel> target;  ///< none: the components are delivered as they are
    int channels;                              ///< bytes of a colour before Arrange
    int pixel_bytes;
    bool has_alpha;
    std::optional<uint8_t> hidden_value;  ///< what the colour bytes of a hidden pixel become

private:
    void ReadDecode(const SDF::Obj* decode);
    void ReadColorKey(const SDF::Obj* mask);
    bool IsInTargetSpace() const;
};

}  // namespace vnx::PDF
