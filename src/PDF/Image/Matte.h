#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "PDF/Image/Image.h"

namespace vnx::PDF {

/// The colour with which an image's samples were blended beforehand, as far as its soft mask is transparent: in the
/// image's colour space, or in the base of an Indexed one. None when they weren't.
VNX_API std::optional<ColorPt> FindMatte(const ImageBase& image);

/// A component as it was before.
inline uint8_t WithoutMatte(int blended, int matte, int opacity) {
    return static_cast<uint8_t>(opacity == 0 ? blended : std::clamp(matte + (blended - matte) * 255 / opacity, 0, 255));
}

/// For images that became RGB.
class MatteRemover {
public:
    explicit MatteRemover(const ImageBase& image);

    void Remove(uint8_t* rgb, int opacity) const {
        for (int i = 0; m_has_matte && i < 3; ++i)
            rgb[i] = WithoutMatte(rgb[i], m_matte[i], opacity);
    }

private:
    bool m_has_matte = false;
    uint8_t m_matte[3] = {};
};

/// For an XObject that is to lose its soft mask: stores its samples, in 8 bits, as they were before they were blended.
/// `transparency` has a byte for each pixel of the mask. The image stays as it is without a matte, where the mask has
/// another size, in colour spaces such as Lab, and when this throws because some of the samples can't be read.
void StoreWithoutMatte(const Image& image, std::span<const uint8_t> transparency);

}  // namespace vnx::PDF
