#include "PDF/Image/ImageGeometry.h"

#include <algorithm>
#include <cmath>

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

RasterSize ComputeRasterSize(double width, double height, uint32_t dpi, uint64_t max_pixels) {
    using Common::SaturateCast;
    constexpr double e_longest_side = 32'768;
    const auto measure = [&](double resolution) {
        return RasterSize{SaturateCast<uint32_t>(std::ceil(resolution / 72 * width)),
                          SaturateCast<uint32_t>(std::ceil(resolution / 72 * height)),
                          SaturateCast<uint32_t>(resolution)};
    };
    RasterSize size = measure(dpi);
    const double pixels = std::ceil(dpi / 72.0 * width) * std::ceil(dpi / 72.0 * height);
    if (const auto most = static_cast<double>(max_pixels); pixels > most)
        size = measure(std::trunc(std::sqrt(most / pixels) * dpi));
    if (const uint32_t longer_side = std::max(size.width, size.height); longer_side > e_longest_side)
        for (uint32_t* value : {&size.width, &size.height, &size.dpi})
            *value = static_cast<uint32_t>(*value * e_longest_side / longer_side);
    return {std::max(size.width, 1u), std::max(size.height, 1u), size.dpi};
}

}  // namespace vnx::PDF
