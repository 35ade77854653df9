#include "Common/ImageResample.h"

#include <allheaders.h>

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Common/PackedSamples.h"
#include "Common/PixHandle.h"

namespace vnx::Common {
namespace {

constexpr const char* e_failure = "Failed to downsample image.";

float FactorFor(uint32_t size, double scale) {
    constexpr double min_size = 5;
    return static_cast<float>(size * scale < min_size ? std::min(min_size / size, 1.0) : scale);
}

/// One of several interleaved components, or a plane of its own.
struct Component {
    size_t index = 0, count = 1;
};

void CopySamples(const uint8_t* from, Component source, uint8_t* to, Component target, size_t width, size_t bits) {
    for (size_t x = 0; x < width; ++x)
        WriteSampleBits(to, (x * target.count + target.index) * bits, bits,
                        ReadSampleBits(from, (x * source.count + source.index) * bits, bits));
}

/// Of pixels with one bit the library would only pick some, and so lose thin lines, such as a plan's walls. In gray
/// they stay, but a plan's scan can have 500 million pixels: it becomes gray on the way to half its size.
Img::PixHandle Scale(Pix* plane, float horizontal, float vertical) {
    if (pixGetDepth(plane) > 1 || (horizontal >= 1 && vertical >= 1))
        return Img::PixHandle(pixScale(plane, horizontal, vertical));
    const auto halve = [](Pix* pix) { return Img::PixHandle(pix ? pixScaleToGray2(pix) : nullptr); };
    Img::PixHandle gray;
    if (std::max(horizontal, vertical) > 0.5F)
        gray = halve(Img::PixHandle(pixScaleBinary(plane, 2 * horizontal, 2 * vertical)).Get());
    else if (gray = halve(plane); gray)
        gray = Img::PixHandle(pixScale(gray.Get(), 2 * horizontal, 2 * vertical));
    return Img::PixHandle(gray ? pixDitherToBinary(gray.Get()) : nullptr);
}

}  // namespace

void ImageResample(const uint8_t* samples, uint32_t& width, uint32_t& height, size_t stride, uint32_t components,
                   uint32_t& bpc, double scale, std::vector<uint8_t>& output) {
    const double growth = std::max(scale, 1.0);
    VNX_CHECK(components > 0 && bpc <= 16 && scale > 0, e_failure);
    VNX_CHECK(growth * width * growth * height <= static_cast<double>(Limits::max_image_pixels), e_failure);

    Img::PixHandle scaled;
    for (size_t c = 0; c < components; ++c) {
        Img::PixHandle plane = Img::PixHandle::Create(width, height, bpc);
        VNX_CHECK(plane, e_failure);
        for (size_t y = 0; y < height; ++y)
            CopySamples(samples + y * stride, {c, components}, plane.GetRow(y), {}, width, bpc);
        plane.SwapByteOrder();

        scaled = Scale(plane.Get(), FactorFor(width, scale), FactorFor(height, scale));
        VNX_CHECK(scaled, e_failure);
        scaled.SwapByteOrder();
        const size_t row_size = PackedSize(CheckedProduct(scaled.GetWidth(), components), scaled.GetDepth());
        if (c == 0)
            output.assign(CheckedProduct(row_size, scaled.GetHeight()), 0);
        for (size_t y = 0; y < scaled.GetHeight(); ++y)
            CopySamples(scaled.GetRow(y), {}, &output[y * row_size], {c, components}, scaled.GetWidth(),
                        scaled.GetDepth());
    }
    width = scaled.GetWidth();
    height = scaled.GetHeight();
    bpc = scaled.GetDepth();
}

}  // namespace vnx::Common
