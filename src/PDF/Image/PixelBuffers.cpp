#include "PDF/Image/PixelBuffers.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "PDF/Function/Function.h"
#include "PDF/Image/PixelConversion.h"

namespace vnx::PDF {
namespace {

void Convert(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride, PixelConversion conversion) {
    VNX_CHECK(width <= stride / 4 && Common::CheckedProduct(rows, stride) <= pixels.size(), "Bad params");
    pixels.resize(rows * ConvertInPlace(pixels.data(), width, rows, stride, conversion));
}

/// The alpha for each luminosity.
std::array<uint8_t, 256> Tabulate(const Function* transfer) {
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
    return alphas;
}

/// Leaves pixels of that size, all zeros but for the last byte.
void LuminosityToAlpha(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride, size_t pixel_size,
                       const Function* transfer) {
    VNX_CHECK(width <= stride / 4 && Common::CheckedProduct(rows, stride) <= pixels.size(), "Bad params");
    const std::array<uint8_t, 256> alphas = Tabulate(transfer);
    uint8_t* out = pixels.data();
    for (size_t y = 0; y < rows; ++y) {
        const uint8_t* in = pixels.data() + y * stride;
        for (size_t x = 0; x < width; ++x, in += 4, out += pixel_size) {
            const uint8_t alpha = in[3] == 0 ? 0 : alphas[Luminance(in[2], in[1], in[0], 0)];
            std::fill_n(out, pixel_size - 1, 0);
            out[pixel_size - 1] = alpha;
        }
    }
    pixels.resize(rows * width * pixel_size);
}

}  // namespace

void BGRAToGray8(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride) {
    Convert(pixels, width, rows, stride, e_bgra_to_printer_gray);
}

void BGRAToBGR24(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride) {
    Convert(pixels, width, rows, stride, e_bgra_to_bgr);
}

void ConvertBGRAToRGB(uint8_t* pixels, size_t width, size_t rows) {
    ConvertInPlace(pixels, width, rows, 4 * width, e_bgra_to_rgb);
}

void LuminosityToGrayAlpha(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                           const Function* transfer) {
    LuminosityToAlpha(pixels, width, rows, stride, 2, transfer);
}

void LuminosityToBGRA(std::vector<uint8_t>& pixels, size_t width, size_t rows, size_t stride,
                      const Function* transfer) {
    LuminosityToAlpha(pixels, width, rows, stride, 4, transfer);
}

void UnpremultiplyBGRA(uint8_t* pixels, size_t rows, size_t stride) {
    for (size_t y = 0; y < rows; ++y) {
        uint8_t* pixel = pixels + y * stride;
        for (size_t x = 0; x < stride / 4; ++x, pixel += 4) {
            const int alpha = pixel[3];
            const auto plain = [alpha](int value) {
                return static_cast<uint8_t>(alpha ? std::min(value * 255 / alpha, 255) : 0);
            };
            std::tie(pixel[0], pixel[1], pixel[2]) = std::tuple(plain(pixel[2]), plain(pixel[1]), plain(pixel[0]));
        }
    }
}

}  // namespace vnx::PDF
