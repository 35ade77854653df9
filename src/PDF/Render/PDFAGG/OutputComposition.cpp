#include "PDF/Render/PDFAGG/OutputComposition.h"

#include <cstring>
#include <vector>

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"

namespace vnx::PDF {
namespace {

/// However often someone asks for the output, a composition gets this far before it gives way.
constexpr int e_rows_between_polls = 16;

using Channels = std::array<uint8_t, 4>;

int Unpremultiply(int value, int alpha) {
    return alpha == 255 || alpha == 0 ? value : std::min(255, value * 255 / alpha);
}

/// Turns `count` straight colours in the compositor's order (B, G, R or complemented C, M, Y, K) into the other model.
void ConvertColors(int from_channels, uint8_t* from, size_t count, uint8_t* to) {
    const auto exchange_with_device_order = [count](uint8_t* colors, int channels) {
        if (channels == 4)
            for (size_t i = 0; i < 4 * count; ++i)
                colors[i] = 255 - colors[i];
        else
            for (size_t i = 0; i < count; ++i)
                std::swap(colors[3 * i], colors[3 * i + 2]);
    };
    exchange_with_device_order(from, from_channels);
    if (from_channels == 4)
        ColorSpace::CreateDeviceCMYK().GetImpl()->ConvertRow(Color::DeviceModel::e_rgb, from, count, to);
    else
        ColorSpace::CreateDeviceRGB().GetImpl()->ConvertRow(Color::DeviceModel::e_cmyk, from, count, to);
    exchange_with_device_order(to, from_channels == 4 ? 3 : 4);
}

/// Composes rows of pixels of `in_size` bytes into rows of pixels of `out_size` bytes.
template <int in_size, int out_size>
class RowComposer {
public:
    RowComposer(const PixelBuffer& output, const PixelBuffer& render, const Composition& how)
        : m_output(output), m_render(render), m_how(how), mp_plates(how.plates) {
        const Background& back = how.background;
        Channels bgr{back.blue, back.green, back.red};
        for (uint8_t& channel : bgr)
            channel = Mul255(channel, back.alpha);
        m_background = bgr;
        if (in_channels == 4 && bgr == Channels{255, 255, 255})
            m_background.fill(255);
        else if (in_channels == 4)
            ConvertColors(3, bgr.data(), 1, m_background.data());

        if (mp_plates && mp_plates->IsEmpty())
            mp_plates = nullptr;
        if (mp_plates)
            mp_plates->SetMode(adds_inks ? 4 : 3);
    }

    void ComposeRow(int y) {
        m_columns.clear();
        m_pending.clear();
        m_colors.clear();
        const uint8_t* in = m_render.At(m_render.box.x1, y);
        uint8_t* out = m_output.At(m_render.box.x1, y);
        for (int x = m_render.box.x1, end = m_render.box.x2; x < end; ++x, in += in_size, out += out_size) {
            if (in[in_channels] == 0) {
                if (!m_how.blend)
                    std::memset(out, 0, out_size);
            } else if (in_size == 4 && out_size == 4 && in[in_channels] == 255 && !mp_plates) {
                std::memcpy(out, in, 4);
            } else if (const Pixel pixel = Flatten(x, y, in, out[out_size - 1]); !converts) {
                Store(x, y, pixel);
            } else {
                Defer(x, pixel);
            }
        }
        if (converts && !m_pending.empty())
            ConvertAndStore(y);
    }

private:
    static constexpr int in_channels = in_size - 1;
    static constexpr int out_channels = out_size == 5 ? 4 : 3;  // gray is made of red, green and blue
    static constexpr bool converts = in_channels != out_channels;
    static constexpr bool adds_inks = in_size == 5 && out_size == 5;

    struct Pixel {
        Channels color;
        uint8_t color_alpha;  ///< by which `color` is premultiplied
        uint8_t render_alpha, output_alpha;
    };

    Pixel Flatten(int x, int y, const uint8_t* in, int output_alpha) const {
        const size_t index = m_render.box.IndexOf(x, y);
        uint8_t source[5] = {};
        std::memcpy(source, in, in_size);
        const uint8_t alpha = source[in_channels];
        if (SpotPlate::Appearance shown;
            mp_plates && (in_channels == 3 || adds_inks) && mp_plates->CompositePixel(index, alpha, shown))
            mp_plates->ApplyToPixel(source, shown);

        const int below = !m_how.blend ? 0 : m_how.output_alpha ? m_how.output_alpha[index] : output_alpha;
        const Channels color{source[0], source[1], source[2], source[3]};
        Pixel pixel{color, alpha, alpha, alpha};
        if (below == 0)
            return pixel;

        const Background& back = m_how.background;
        const int gray = back.is_checkerboard ? CheckerboardValue(x - back.origin_x, y - back.origin_y) : -1;
        for (int i = 0; i < in_channels; ++i) {
            const int behind = gray < 0 ? m_background[i] : i == 3 ? 255 : gray;
            pixel.color[i] = std::min(255, source[i] + Mul255(behind, 255 - alpha));
        }
        pixel.color_alpha = 255;
        pixel.output_alpha = UnionAlpha(alpha, below);
        return pixel;
    }

    /// Colours are converted a row at a time.
    void Defer(int x, const Pixel& pixel) {
        m_columns.push_back(x);
        m_pending.push_back(pixel);
        for (int i = 0; i < in_channels; ++i)
            m_colors.push_back(Unpremultiply(pixel.color[i], pixel.color_alpha));
    }

    void ConvertAndStore(int y) {
        m_converted.resize(m_pending.size() * out_channels);
        ConvertColors(in_channels, m_colors.data(), m_pending.size(), m_converted.data());
        for (size_t k = 0; k < m_pending.size(); ++k) {
            Pixel pixel = m_pending[k];
            for (int i = 0; i < out_channels; ++i)
                pixel.color[i] = Mul255(m_converted[k * out_channels + i], pixel.color_alpha);
            if (in_channels == 4 && mp_plates)
                TintConverted(m_render.box.IndexOf(m_columns[k], y), pixel);
            Store(m_columns[k], y, pixel);
        }
    }

    void TintConverted(size_t index, Pixel& pixel) const {
        SpotPlate::Appearance factors;
        if (!mp_plates->CompositePixel(index, pixel.render_alpha, factors))
            return;
        const int strength = pixel.color_alpha == 255 ? pixel.render_alpha : 255;
        for (int i = 0; i < 3; ++i)
            pixel.color[i] = Mul255(pixel.color[i], 255 - Mul255(255 - factors[2 - i], strength));
    }

    void Store(int x, int y, const Pixel& pixel) const {
        uint8_t* out = m_output.At(x, y);
        const Channels& color = pixel.color;
        const int alpha = pixel.output_alpha;
        const int divisor = m_how.blend && m_how.straight_alpha && !adds_inks ? alpha : 255;
        if constexpr (out_size == 2) {
            out[0] = Unpremultiply(Mul255(color[2], 76) + Mul255(color[1], 150) + Mul255(color[0], 29), divisor);
        } else {
            const int complement = out_size == 5 && !m_how.keep_inverted ? 255 : 0;
            for (int i = 0; i < out_channels; ++i)
                out[i] = complement ^ Unpremultiply(color[i], divisor);
        }
        out[out_size - 1] = alpha;
    }

    const PixelBuffer m_output, m_render;
    const Composition m_how;
    SpotPlateSet* mp_plates;
    Channels m_background;

    std::vector<int> m_columns;
    std::vector<Pixel> m_pending;
    std::vector<uint8_t> m_colors, m_converted;
};

template <int in_size, int out_size>
int Compose(const PixelBuffer& output, const PixelBuffer& render, const Composition& how, int first_row) {
    if (out_size == 2 && !how.blend)
        return render.box.y2;

    RowComposer<in_size, out_size> composer(output, render, how);
    for (int y = first_row; y < render.box.y2; ++y) {
        const bool is_wanted = how.lock_requests && y - first_row >= e_rows_between_polls && *how.lock_requests > 0;
        if (is_wanted || Common::IsCancelled(how.cancel))
            return y;
        composer.ComposeRow(y);
    }
    return render.box.y2;
}

constexpr struct {
    int render_components, output_components;
    int (*compose)(const PixelBuffer&, const PixelBuffer&, const Composition&, int);
} compositions[] = {
    {4, 4, Compose<4, 4>},
    {4, 5, Compose<4, 5>},
    {4, 2, Compose<4, 2>},
    {5, 4, Compose<5, 4>},
    {5, 5, Compose<5, 5>},
    {5, 2, Compose<5, 2>},
};

}  // namespace

uint8_t CheckerboardValue(int x, int y) {
    const auto is_in_second_half = [](int position) { return (position % 14 + 14) % 14 >= 7; };
    return is_in_second_half(x) != is_in_second_half(y) ? 253 : 204;
}

int ComposeRows(const PixelBuffer& output, const PixelBuffer& render, const Composition& how, int first_row) {
    for (const auto& entry : compositions)
        if (entry.render_components == render.components && entry.output_components == output.components)
            return entry.compose(output, render, how, first_row);
    return render.box.y2;
}

bool ComposeBuffers(const PixelBuffer& output, const PixelBuffer& render, const Composition& how) {
    if (!output || !render || output.box.IsEmpty() || output.first_row == render.first_row || output.box != render.box)
        return false;
    ComposeRows(output, render, how, render.box.y1);
    return true;
}

}  // namespace vnx::PDF
