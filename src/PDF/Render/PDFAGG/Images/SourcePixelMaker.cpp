#include "PDF/Render/PDFAGG/Images/SourcePixelMaker.h"

#include <algorithm>
#include <cstring>

#include "Common/WithConstant.h"

namespace vnx::PDF {
namespace {

void FromGray(const uint8_t* in, int count, int channels, uint8_t* __restrict out) {
    if (channels == 3) {
        for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
            const uint32_t pixel = 0xFF000000 | in[i] << 16 | in[i] << 8 | in[i];
            std::memcpy(out + 4 * i, &pixel, 4);
        }
        return;
    }
    std::fill_n(out, static_cast<size_t>(count) * (channels + 1), 255);  // on CMYK, gray is black ink alone
    for (size_t i = 0; i < static_cast<size_t>(count); ++i)
        out[i * (channels + 1) + channels - 1] = in[i];
}

void FromBGR(const uint8_t* in, int count, uint8_t* __restrict out) {
    for (; count > 1; --count, in += 3, out += 4) {
        uint32_t pixel;
        std::memcpy(&pixel, in, 4);  // one move; the fourth byte belongs to the next pixel
        pixel |= 0xFF000000;
        std::memcpy(out, &pixel, 4);
    }
    *std::copy_n(in, 3, out) = 255;
}

void FromBGRToGray(const uint8_t* in, int count, bool has_alpha, uint8_t* out) {
    for (; count > 0; --count, in += 3 + has_alpha) {
        *out++ = static_cast<uint8_t>((28 * in[0] + 151 * in[1] + 77 * in[2] + 128) >> 8);
        *out++ = has_alpha ? in[3] : 255;
    }
}

void FromChannels(const uint8_t* in, int count, auto channels, bool has_alpha, bool are_inks, uint8_t* __restrict out) {
    for (; count > 0; --count, in += channels + has_alpha) {
        const uint8_t alpha = has_alpha ? in[channels] : 255;
        for (int i = 0; i < channels; ++i) {
            const uint8_t value = std::min(in[i], alpha);
            *out++ = are_inks ? alpha - value : value;
        }
        *out++ = alpha;
    }
}

}  // namespace

SourcePixelMaker::SourcePixelMaker(const CachedImage& image, int channels)
    : m_layout(image.GetLayout()), m_has_alpha(image.HasAlpha()), m_channels(channels) {
    if (image.GetRamp().empty())
        return;
    m_table.resize(256 * GetPixelSize());
    MakeFromLayout(image.GetRamp().data(), 256, m_table.data());
}

void SourcePixelMaker::Make(const uint8_t* pixels, int count, uint8_t* __restrict out) const {
    if (m_table.empty())
        return MakeFromLayout(pixels, count, out);
    Common::WithConstant<4, 5>(m_channels + 1, [&, table = m_table.data()](auto size) {
        for (size_t i = 0; i < static_cast<size_t>(count); ++i)
            std::memcpy(out + i * size, table + pixels[i] * size, size);
    });
}

void SourcePixelMaker::MakeFromLayout(const uint8_t* pixels, int count, uint8_t* out) const {
    const bool is_bgr = m_layout == PixelLayout::e_bgr || m_layout == PixelLayout::e_bgra;
    const bool is_cmyk = m_layout == PixelLayout::e_cmyk || m_layout == PixelLayout::e_cmyka;
    if (m_layout == PixelLayout::e_gray)
        FromGray(pixels, count, m_channels, out);
    else if (is_bgr && m_channels == 1)
        FromBGRToGray(pixels, count, m_has_alpha, out);
    else if (is_bgr && !m_has_alpha)
        FromBGR(pixels, count, out);
    else
        Common::WithConstant<3, 4>(
            m_channels, [&](auto channels) { FromChannels(pixels, count, channels, m_has_alpha, is_cmyk, out); });
}

}  // namespace vnx::PDF
