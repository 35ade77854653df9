#include "PDF/Render/PDFAGG/Compositor/BlendFunctions.h"

#include <algorithm>
#include <cmath>

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

// The separable modes. s and d are one premultiplied channel of source and destination, sa and da their alphas.

/// What each of the two shows where the other is transparent, times 255.
int Apart(int s, int d, int sa, int da) { return s * (255 - da) + d * (255 - sa); }

int SourceOver(int s, int d, int sa, int) { return Mul255(d, 255 - sa) + s; }
int Multiply(int s, int d, int sa, int da) { return Div255(s * d + Apart(s, d, sa, da)); }
int Screen(int s, int d, int, int) { return s + d - Mul255(s, d); }
int Darken(int s, int d, int sa, int da) { return Div255(std::min(s * da, d * sa) + Apart(s, d, sa, da)); }
int Lighten(int s, int d, int sa, int da) { return Div255(std::max(s * da, d * sa) + Apart(s, d, sa, da)); }
int Difference(int s, int d, int sa, int da) { return s + d - 2 * Div255(std::min(s * da, d * sa)); }
int Exclusion(int s, int d, int sa, int da) { return Div255(s * da + d * sa - 2 * s * d + Apart(s, d, sa, da)); }

int HardLight(int s, int d, int sa, int da) {
    const int together = 2 * s < sa ? 2 * s * d : sa * da - 2 * (da - d) * (sa - s);
    return Div255(together + Apart(s, d, sa, da));
}

int Overlay(int s, int d, int sa, int da) { return HardLight(d, s, da, sa); }

int ColorDodge(int s, int d, int sa, int da) {
    const bool saturates = s * da + d * sa >= sa * da || s >= sa;
    const int together = d == 0 ? 0 : saturates ? sa * da : sa * sa * d / (sa - s);
    return Div255(together + Apart(s, d, sa, da));
}

int ColorBurn(int s, int d, int sa, int da) {
    if (d == 255)
        return 255;
    const int excess = s * da + d * sa - sa * da;
    return Div255((excess > 0 && s != 0 ? excess * sa / s : 0) + Apart(s, d, sa, da));
}

int SoftLight(int s_byte, int d_byte, int sa_byte, int da_byte) {
    const double s = s_byte / 255.0, d = d_byte / 255.0, sa = sa_byte / 255.0, da = da_byte / 255.0;
    const double below = d / da, light = 2 * s - sa;
    const double together = light < 0     ? ((1 - below) * light + sa) * d
                            : da >= 8 * d ? ((1 - below) * light * (3 - 8 * below) + sa) * d
                                          : (std::sqrt(below) * da - d) * light + d * sa;
    return ToByte(together + (1 - da) * s + (1 - sa) * d);
}

template <int (*BlendChannel)(int s, int d, int sa, int da)>
void Separable(uint8_t* destination, const uint8_t* source, int channels) {
    const int sa = source[channels], da = destination[channels];
    for (int i = 0; i < channels; ++i)
        destination[i] = std::clamp(BlendChannel(source[i], destination[i], sa, da), 0, 255);
}

// The non-separable modes work on straight blue, green and red.

using Bgr = std::array<int, 3>;

int Min(const Bgr& c) { return std::min({c[0], c[1], c[2]}); }
int Max(const Bgr& c) { return std::max({c[0], c[1], c[2]}); }
int Lum(const Bgr& c) { return (77 * c[2] + 151 * c[1] + 28 * c[0] + 128) >> 8; }

/// Stretches the distance of each channel from `lum` by a factor with 16 bits of fraction.
Bgr ScaleAround(Bgr c, int lum, int64_t factor) {
    for (int& channel : c)
        channel = lum + static_cast<int>(((channel - lum) * factor + 32768) >> 16);
    return c;
}

/// Draws a colour towards the gray of its luminosity until it fits into bytes.
Bgr ClipColor(const Bgr& c, int lum) {
    const int low = Min(c), high = Max(c);
    const int for_low = low < 0 ? (lum << 16) / (lum - low) : 65536;
    const int for_high = high > 255 ? ((255 - lum) << 16) / (high - lum) : 65536;
    return ScaleAround(c, lum, std::min(for_low, for_high));
}

Bgr SetLum(const Bgr& c, const Bgr& model) {
    const int delta = Lum({model[0] - c[0], model[1] - c[1], model[2] - c[2]});
    return ClipColor({c[0] + delta, c[1] + delta, c[2] + delta}, Lum(model));
}

Bgr SetSat(const Bgr& c, const Bgr& model) {
    const int saturation = Max(c) - Min(c);
    if (saturation == 0)
        return c;
    return ClipColor(ScaleAround(c, Lum(c), ((Max(model) - Min(model)) << 16) / saturation), Lum(c));
}

template <CompOp op>
Bgr BlendColors(const Bgr& source, const Bgr& backdrop) {
    switch (op) {
        case CompOp::e_luminosity:
            return SetLum(backdrop, source);
        case CompOp::e_hue:
            return SetSat(SetLum(source, backdrop), backdrop);
        case CompOp::e_saturation:
            return SetSat(backdrop, source);
        default:
            return SetLum(source, backdrop);
    }
}

template <CompOp op>
void NonSeparable(uint8_t* destination, const uint8_t* source, int channels) {
    // Complemented cyan is red and stands first in a CMYK pixel, where a BGRA pixel has blue.
    const int blue = channels == 4 ? 2 : 0, red = 2 - blue;
    const auto straight = [channels](const uint8_t* pixel, int i) {
        return pixel[channels] == 255 ? pixel[i] : std::min(255, pixel[i] * 255 / pixel[channels]);
    };
    const auto color_of = [&](const uint8_t* pixel) {
        return Bgr{straight(pixel, blue), straight(pixel, 1), straight(pixel, red)};
    };

    const Bgr color = BlendColors<op>(color_of(source), color_of(destination));
    const int black = channels == 4 ? straight(op == CompOp::e_luminosity ? source : destination, 3) : 0;
    const int blended[4] = {color[blue], color[1], color[red], black};

    const int sa = source[channels], da = destination[channels];
    for (int i = 0; i < channels; ++i) {
        const int value = Mul255(blended[i], Mul255(sa, da)) + Div255(Apart(source[i], destination[i], sa, da));
        destination[i] = std::clamp(value, 0, UnionAlpha(sa, da));
    }
}

constexpr struct {
    CompOp op;
    BlendFunction function;
} blend_functions[] = {
    {CompOp::e_src_over,    Separable<SourceOver>             },
    {CompOp::e_multiply,    Separable<Multiply>               },
    {CompOp::e_screen,      Separable<Screen>                 },
    {CompOp::e_overlay,     Separable<Overlay>                },
    {CompOp::e_darken,      Separable<Darken>                 },
    {CompOp::e_lighten,     Separable<Lighten>                },
    {CompOp::e_color_dodge, Separable<ColorDodge>             },
    {CompOp::e_color_burn,  Separable<ColorBurn>              },
    {CompOp::e_hard_light,  Separable<HardLight>              },
    {CompOp::e_soft_light,  Separable<SoftLight>              },
    {CompOp::e_difference,  Separable<Difference>             },
    {CompOp::e_exclusion,   Separable<Exclusion>              },
    {CompOp::e_luminosity,  NonSeparable<CompOp::e_luminosity>},
    {CompOp::e_hue,         NonSeparable<CompOp::e_hue>       },
    {CompOp::e_saturation,  NonSeparable<CompOp::e_saturation>},
    {CompOp::e_color,       NonSeparable<CompOp::e_color>     },
};

}  // namespace

BlendFunction FindBlendFunction(CompOp op, int channels) {
    if (op >= CompOp::e_luminosity && channels != 3 && channels != 4)
        return nullptr;
    for (const auto& entry : blend_functions)
        if (entry.op == op)
            return entry.function;
    return nullptr;
}

}  // namespace vnx::PDF
