#include "Common/PixHandle.h"

#include <allheaders.h>

#include <algorithm>

#include "Common/Numeric.h"

namespace vnx::Img {

void PixHandle::Destroy::operator()(Pix* pix) const { pixDestroy(&pix); }

void PixHandle::Silence() { [[maybe_unused]] static const int previous = setMsgSeverity(L_SEVERITY_NONE); }

PixHandle PixHandle::Create(uint32_t width, uint32_t height, uint32_t depth) {
    using Common::SaturateCast;
    Silence();
    return PixHandle(pixCreate(SaturateCast<int>(width), SaturateCast<int>(height), SaturateCast<int>(depth)));
}

uint32_t PixHandle::GetWidth() const { return pixGetWidth(Get()); }

uint32_t PixHandle::GetHeight() const { return pixGetHeight(Get()); }

uint32_t PixHandle::GetDepth() const { return pixGetDepth(Get()); }

size_t PixHandle::GetStride() const { return 4 * static_cast<size_t>(pixGetWpl(Get())); }

uint8_t* PixHandle::GetRow(size_t y) const { return reinterpret_cast<uint8_t*>(pixGetData(Get())) + y * GetStride(); }

void PixHandle::SwapByteOrder() {
    if (mp_pix)
        pixEndianByteSwap(Get());
}

void GrayToMonochrome(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride,
                      bool dither) {
    constexpr int first_white = 127;
    out = PixHandle::Create(width, height, 8);
    if (!out)
        return;
    for (size_t y = 0; y < height; ++y)
        std::copy_n(data + y * stride, width, out.GetRow(y));
    out.SwapByteOrder();

    out = PixHandle(dither ? pixDitherToBinary(out.Get()) : pixThresholdToBinary(out.Get(), first_white));
    if (out)
        pixInvert(out.Get(), out.Get());
    out.SwapByteOrder();
}

namespace {

template <class Quantize>
void Reduce(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride, Quantize quantize) {
    out = PixHandle::Create(width, height, 32);
    if (!out)
        return;
    for (size_t y = 0; y < height; ++y) {
        auto* const words = reinterpret_cast<uint32_t*>(out.GetRow(y));
        const uint8_t* pixel = data + y * stride;
        for (size_t x = 0; x < width; ++x, pixel += 4)
            words[x] = uint32_t{pixel[2]} << 24 | pixel[1] << 16 | pixel[0] << 8;
    }

    out = PixHandle(quantize(out.Get()));
    if (out && out.GetDepth() != 8)  // few colours come with fewer bits
        out = PixHandle(pixConvertTo8(out.Get(), true));
    out.SwapByteOrder();
}

}  // namespace

void RGBToPalette(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride, bool dither) {
    constexpr int octree_level = 4;
    Reduce(out, data, width, height, stride,
           [dither](Pix* pix) { return pixOctreeQuantByPopulation(pix, octree_level, dither); });
}

void RGBToPaletteByMedianCut(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride) {
    Reduce(out, data, width, height, stride,
           [](Pix* pix) { return pixMedianCutQuantGeneral(pix, 0, 8, 256, 0, 1, 1); });
}

void GetPaletteColor(const PixHandle& pix, int index, uint8_t& red, uint8_t& green, uint8_t& blue) {
    int r = 0, g = 0, b = 0;
    if (PixColormap* const palette = pix ? pixGetColormap(pix.Get()) : nullptr)
        pixcmapGetColor(palette, index, &r, &g, &b);
    red = static_cast<uint8_t>(r);
    green = static_cast<uint8_t>(g);
    blue = static_cast<uint8_t>(b);
}

}  // namespace vnx::Img
