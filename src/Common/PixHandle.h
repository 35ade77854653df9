#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

struct Pix;

namespace vnx::Img {

/// Owns a bitmap of Leptonica's, or nothing. Leptonica keeps the leftmost pixel in the high bits of a 32-bit word.
class PixHandle {
public:
    PixHandle() = default;
    explicit PixHandle(Pix* pix) : mp_pix(pix) {}
    /// All zeros. Empty when the library refuses the size.
    static PixHandle Create(uint32_t width, uint32_t height, uint32_t depth);
    /// Stops the library from printing. Create does so by itself.
    static void Silence();

    explicit operator bool() const { return mp_pix != nullptr; }
    Pix* Get() const { return mp_pix.get(); }

    uint32_t GetWidth() const;
    uint32_t GetHeight() const;
    uint32_t GetDepth() const;
    /// A multiple of 4.
    size_t GetStride() const;
    uint8_t* GetRow(size_t y) const;

    /// Between the library's order and the usual one, where the leftmost pixel is in the first byte.
    void SwapByteOrder();

private:
    struct Destroy {
        void operator()(Pix* pix) const;
    };
    std::unique_ptr<Pix, Destroy> mp_pix;
};

// The results of these are in the usual byte order; they are empty on failure. The input is left alone.

/// From 8-bit gray to one bit, 1 for white. Without dithering, 127 and more is white.
void GrayToMonochrome(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride, bool dither);
/// From B, G, R, A to 8-bit indices. Small images are never dithered.
void RGBToPalette(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride, bool dither);
void RGBToPaletteByMedianCut(PixHandle& out, const uint8_t* data, uint32_t width, uint32_t height, size_t stride);

/// Black for an entry that isn't there.
void GetPaletteColor(const PixHandle& pix, int index, uint8_t& red, uint8_t& green, uint8_t& blue);

}  // namespace vnx::Img
