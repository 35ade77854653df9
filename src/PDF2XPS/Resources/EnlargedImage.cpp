#include "PDF2XPS/Resources/EnlargedImage.h"

#include <cmath>

#include "Common/PackedSamples.h"
#include "Common/PlaneGeometry.h"
#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Content/ElementQueries.h"

namespace vnx::pdf2xps {

std::unique_ptr<Filters::Filter> EnlargedImage::GetImageData() const {
    const size_t components = m_image.GetComponentNum(), bits = m_image.GetBitsPerComponent();
    const size_t width = m_image.GetImageWidth(), height = m_image.GetImageHeight();
    std::vector<uint8_t> row(Common::PackedSize(width * components, bits));
    std::vector<uint8_t> large_row(Common::PackedSize(width * m_factor * components, bits)), data;
    const auto source = m_image.GetImageData();
    Filters::FilterReader reader(*source);
    for (size_t y = 0; y < height; ++y) {
        std::fill(row.begin() + reader.Read(row), row.end(), 0);
        for (size_t x = 0; x < width * m_factor; ++x)
            for (size_t i = 0; i < components; ++i)
                Common::WriteSampleBits(
                    large_row.data(), (x * components + i) * bits, bits,
                    Common::ReadSampleBits(row.data(), (x / m_factor * components + i) * bits, bits));
        for (int i = 0; i < m_factor; ++i)
            data.insert(data.end(), large_row.begin(), large_row.end());
    }
    return Filters::MemoryFilter::FromCopy(data);
}

int FindEnlargement(const PDF::ImageBase& image, const Common::Matrix2D& matrix) {
    const double width = image.GetImageWidth(), height = image.GetImageHeight();
    const bool is_sound = width >= 1 && height >= 1 && Common::IsSampleDepth(image.GetBitsPerComponent());
    if (!is_sound || width * height == 1 || image.IsImageInterpolate() || !PDF::HasLargePixels(image, matrix))
        return 1;
    constexpr double e_sharpness = 2, e_most = 32;  // pixels for each point, and for each old pixel
    constexpr double e_max_pixels = 1'000'000;
    const double pixel_size = std::max(XScale(matrix) / width, YScale(matrix) / height);
    return static_cast<int>(
        std::max(std::min({e_sharpness * pixel_size, e_most, std::sqrt(e_max_pixels / (width * height))}), 1.0));
}

}  // namespace vnx::pdf2xps
