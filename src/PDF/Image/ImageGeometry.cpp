#include "PDF/Image/ImageGeometry.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"

namespace vnx::PDF {

ImageGeometry::ImageGeometry(int64_t width, int64_t height, int64_t components, int64_t bits_per_component)
    : m_width(width), m_height(height), m_components(components), m_bits_per_component(bits_per_component) {
    VNX_CHECK(std::min({width, height, components, bits_per_component}) >= 0 && components <= INT32_MAX &&
                  bits_per_component <= 128,
              "Bad image size");
    const uint64_t row_bytes = Common::CheckedProduct(width, std::max<int64_t>(components, 1),
                                                      std::max<int64_t>((bits_per_component + 7) / 8, 1));
    VNX_CHECK(height <= INT32_MAX && row_bytes <= Common::Limits::e_max_row_bytes &&
                  GetPixelCount() <= Common::Limits::max_image_pixels,
              "Image is too large");
}

}  // namespace vnx::PDF
