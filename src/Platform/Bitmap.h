#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "Common/Export.h"

namespace vnx::Platform {

/// The alpha of an opaque pixel, as it stands in a 32-bit colour.
constexpr uint32_t e_opaque = 0xFF000000;

/// Pixels in memory, rows from the top. A colour pixel is the bytes B, G, R and perhaps A; of indices that share
/// a byte, the leftmost is in the high bits.
class VNX_API Bitmap {
public:
    /// Hosts know these values: never renumber them.
    enum PixelFormat : uint32_t {
        e_1bpp_indexed = 0x30101,
        e_4bpp_indexed = 0x30402,
        e_8bpp_indexed = 0x30803,
        e_24bpp_rgb = 0x21808,
        e_32bpp_rgb = 0x22009,    ///< opaque, whatever the fourth byte is
        e_32bpp_argb = 0x26200A,  ///< not premultiplied
    };
    enum Flags : uint32_t {
        e_has_alpha = 2,
        e_has_translucent = 4,  ///< alpha takes values other than 0 and 255
    };
    enum PaletteFlags : uint32_t { e_palette_has_alpha = 1, e_palette_is_gray = 2 };

    /// All zeros, with rows padded to 4 bytes. An indexed bitmap starts with a palette from black to white.
    /// Throws for a size beyond the limits.
    Bitmap(int width, int height, PixelFormat format);
    /// Over the caller's pixels, which must outlive it. A negative stride leads upward from the top row.
    Bitmap(int width, int height, PixelFormat format, ptrdiff_t stride, uint8_t* top_row);

    /// Reads a BMP, GIF, PNM or WebP file. Null when it is none of these, or damaged.
    static std::unique_ptr<Bitmap> Decode(std::span<const uint8_t> file);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    PixelFormat GetPixelFormat() const { return m_format; }
    int GetBitsPerPixel() const { return m_format >> 8 & 0xFF; }
    bool IsIndexed() const { return GetBitsPerPixel() <= 8; }
    ptrdiff_t GetStride() const { return m_stride; }
    uint8_t* GetRow(int y) { return mp_top_row + y * m_stride; }
    const uint8_t* GetRow(int y) const { return mp_top_row + y * m_stride; }

    /// As 0xAARRGGBB, in any format. An index beyond the palette is opaque black.
    uint32_t GetPixel(int x, int y) const;

    uint32_t GetFlags() const { return m_flags; }
    void SetFlags(uint32_t flags) { m_flags = flags; }

    /// Entries are 0xAARRGGBB.
    const std::vector<uint32_t>& GetPalette() const { return m_palette; }
    uint32_t GetPaletteFlags() const { return m_palette_flags; }
    void SetPalette(std::vector<uint32_t> entries, uint32_t palette_flags = 0);

    /// In dots per inch; 96 until sensible values are set.
    double GetHorizontalResolution() const { return m_x_resolution; }
    double GetVerticalResolution() const { return m_y_resolution; }
    void SetResolution(double x_dpi, double y_dpi);

    /// A copy that owns its pixels. Where rows become columns, they do so before it is mirrored.
    Bitmap Turned(bool rows_to_columns, bool left_to_right, bool top_to_bottom) const;

private:
    int m_width;
    int m_height;
    PixelFormat m_format;
    ptrdiff_t m_stride;
    uint8_t* mp_top_row;
    std::unique_ptr<uint8_t[]> mp_storage;
    std::vector<uint32_t> m_palette;
    uint32_t m_palette_flags = 0;
    uint32_t m_flags = 0;
    double m_x_resolution = 96;
    double m_y_resolution = 96;
};

}  // namespace vnx::Platform
