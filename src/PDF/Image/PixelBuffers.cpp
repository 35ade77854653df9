#include "PDF/Image/PixelBuffers.h"

#include <algorithm>
#include <array>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "PDF/Function/Function.h"

namespace vnx::PDF {
namespace {

struct Pixel {
    uint8_t blue, green, red, alpha;
};

/// `convert(Pixel)` returns an array of bytes. Returns the size of the result.
template <class Convert>
size_t ConvertRows(uint8_t* pixels, size_t width, size_t rows, size_t stride, size_t alignment, Convert convert) {
    const size_t row_size = (width * sizeof convert({}) + alignment - 1) / alignment * alignment;
    for (size_t y = 0; y < rows; ++y) {
        const uint8_t* in = pixels + y * stride;
        uint8_t* out = pixels + y * row_size;
        for (size_t x = 0; x < width; ++x, in += 4)
            for (const uint8_t byte : convert({in[0], in[1], in[2], in[3]}))
                *out++ = byte;
    }
    return rows * row_size;
}

template <class Convert>
void ConvertRows(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride, size_t alignment,
                 Convert convert) {
    VNX_CHECK(width <= stride / 4 && Common::CheckedProduct(rows, stride) <= pixels.size(), "Bad params");
    pixels.resize(ConvertRows(pixels.data(), width, rows, stride, alignment, convert));
}

template <size_t pixel_size>
void LuminosityToAlpha(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                       const Function* transfer) {
    const bool has_transfer = transfer && !transfer->IsNull();
    VNX_CHECK(!has_transfer || (transfer->GetInputCardinality() == 1 && transfer->GetOutputCardinality() == 1),
              "Bad params");
    std::array<uint8_t, 256> alphas;
    for (size_t level = 0; level < alphas.size(); ++level) {
        const double luminosity = static_cast<double>(level) / 255;
        double alpha = luminosity;
        if (has_transfer)
            transfer->Eval(&luminosity, &alpha);
        alphas[level] = ToByte(alpha);
    }
    ConvertRows(pixels, width, rows, stride, 1, [&](Pixel pixel) {
        std::array<uint8_t, pixel_size> result{};
        result.back() = pixel.alpha == 0 ? 0 : alphas[Luminance(pixel.red, pixel.green, pixel.blue, 0)];
        return result;
    });
}

}  // namespace

void BGRAToGray8(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride) {
    ConvertRows(pixels, width, rows, stride, 4, [](Pixel p) { return std::array{Luminance(p.red, p.green, p.blue)}; });
}

void BGRAToBGR24(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride) {
    ConvertRows(pixels, width, rows, stride, 4, [](Pixel p) { return std::array{p.blue, p.green, p.red}; });
}

void ConvertBGRAToRGB(uint8_t* pixels, size_t width, size_t rows) {
    ConvertRows(pixels, width, rows, 4 * width, 4, [](Pixel p) { return std::array{p.red, p.green, p.blue}; });
}

void LuminosityToGrayAlpha(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                           const Function* transfer) {
    LuminosityToAlpha<2>(pixels, width, rows, stride, transfer);
}

void LuminosityToBGRA(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                      const Function* transfer) {
    LuminosityToAlpha<4>(pixels, width, rows, stride, transfer);
}

void UnpremultiplyBGRA(uint8_t* pixels, size_t rows, size_t stride) {
    for (size_t y = 0; y < rows; ++y) {
        ConvertRows(pixels + y * stride, stride / 4, 1, stride, 1, [](Pixel p) {
            const auto plain = [&](int value) {
                return static_cast<uint8_t>(p.alpha ? std::min(value * 255 / p.alpha, 255) : 0);
            };
            return std::array{plain(p.red), plain(p.green), plain(p.blue), p.alpha};
        });
    }
}

}  // namespace vnx::PDF
