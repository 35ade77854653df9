#include "PDF/Color/ColorFormulas.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "Common/Fractions.h"
#include "PDF/Color/DeviceModel.h"

namespace vnx::PDF::Color {

namespace {

/// The RGB of the corners of the CMYK cube; the bits of the index are C, M, Y and K.
constexpr double e_corners[16][3] = {
    {1,      1,      1     },
    {0.1373, 0.1216, 0.1255},
    {1,      0.9490, 0     },
    {0.1098, 0.1020, 0     },
    {0.9255, 0,      0.5490},
    {0.1412, 0,      0     },
    {0.9294, 0.1098, 0.1412},
    {0.1333, 0,      0     },
    {0,      0.6784, 0.9373},
    {0,      0.0588, 0.1412},
    {0,      0.6510, 0.3137},
    {0,      0.0745, 0     },
    {0.1804, 0.1922, 0.5725},
    {0,      0,      0.0078},
    {0.2118, 0.2119, 0.2235},
    {0,      0,      0     },
};

template <class Value, class Fraction>
constexpr Value Mix(Value from, Value to, Fraction fraction) {
    return from + (to - from) * fraction;
}

/// Between the eight corners of the CMY cube.
template <class Value, class Fraction>
Value MixInks(const Value* corners, Fraction c, Fraction m, Fraction y) {
    return Mix(Mix(Mix(corners[0], corners[1], y), Mix(corners[2], corners[3], y), m),
               Mix(Mix(corners[4], corners[5], y), Mix(corners[6], corners[7], y), m), c);
}

// R, G and B side by side in a vector register.
using Float4 = float __attribute__((vector_size(16)));
using Int4 = int32_t __attribute__((vector_size(16)));

struct RowTables {
    Float4 corners[256][8];  // for each byte of black, scaled to 255
    Float4 fractions[256];

    RowTables() {
        // Keeps a result that should be a whole number from being cut to the one below.
        constexpr double e_rounding_slack = 0.001;
        for (int k = 0; k < 256; ++k) {
            fractions[k] = Float4{} + k / 255.0f;
            for (int cmy = 0; cmy < 8; ++cmy) {
                corners[k][cmy] = Float4{};
                for (int i = 0; i < 3; ++i) {
                    const double value = Mix(e_corners[2 * cmy][i], e_corners[2 * cmy + 1][i], k / 255.0);
                    corners[k][cmy][i] = static_cast<float>(value * 255 + e_rounding_slack);
                }
            }
        }
    }
};

}  // namespace

double CMYKToGray(const double* in) { return ClampUnit(1 - in[3] - 0.299 * in[0] - 0.587 * in[1] - 0.114 * in[2]); }

void RGBToCMYK(const double* in, double* out) {
    const double c = ClampUnit(1 - in[0]), m = ClampUnit(1 - in[1]), y = ClampUnit(1 - in[2]);
    const double k = std::min({c, m, y});
    std::ranges::copy(std::array{c - k, m - k, y - k, k}, out);
}

void CMYKToRGB(const double* in, double* out) {
    const double c = ClampUnit(in[0]), m = ClampUnit(in[1]), y = ClampUnit(in[2]), k = ClampUnit(in[3]);
    for (int i = 0; i < 3; ++i) {
        double corners[8];
        for (int cmy = 0; cmy < 8; ++cmy)
            corners[cmy] = Mix(e_corners[2 * cmy][i], e_corners[2 * cmy + 1][i], k);
        out[i] = ClampUnit(MixInks(corners, c, m, y));
    }
}

void CMYKToRGB(const uint8_t* in, size_t pixel_count, uint8_t* out) {
    static const RowTables tables;
    uint32_t previous = 0;
    Int4 rgb = Int4{} + 255;
    for (; pixel_count > 0; --pixel_count, in += 4, out += 3) {
        uint32_t pixel;
        std::memcpy(&pixel, in, sizeof pixel);
        if (pixel != previous) {
            previous = pixel;
            const Float4 mixed = MixInks(tables.corners[in[3]], tables.fractions[in[0]], tables.fractions[in[1]],
                                         tables.fractions[in[2]]);
            rgb = __builtin_convertvector(mixed, Int4);
        }
        out[0] = rgb[0];
        out[1] = rgb[1];
        out[2] = rgb[2];
    }
}

}  // namespace vnx::PDF::Color
