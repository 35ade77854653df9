#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "Platform/Bitmap.h"

namespace vnx::Platform {

/// A device-independent bitmap, as metafiles and BMP files hold it: a header with a table of colours, and pixels apart
/// from them. It borrows both.
class Dib {
public:
    /// What the table holds. Files store these values.
    enum Usage : uint32_t { e_rgb_colors, e_palette_colors, e_palette_indices };
    enum Compression : uint32_t { e_rgb, e_rle8, e_rle4, e_bit_fields, e_jpeg, e_png, e_alpha_bit_fields };
    /// The fourth byte of a pixel.
    enum Alpha { e_ignored, e_straight, e_premultiplied };

    /// Nothing when the header makes no sense.
    static std::optional<Dib> Read(std::span<const uint8_t> info, std::span<const uint8_t> pixels,
                                   Usage usage = e_rgb_colors);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    int GetBitsPerPixel() const { return m_bits; }
    /// Rows are stored from the top; otherwise from the bottom, where y coordinates then count from.
    bool IsTopDown() const { return m_is_top_down; }
    /// The pixels are a whole JPEG or PNG file, which only image import can read.
    bool IsImageFile() const { return m_compression == e_jpeg || m_compression == e_png; }
    std::span<const uint8_t> GetImageFile() const { return m_pixels; }

    /// Null when pixels are missing.
    std::unique_ptr<Bitmap> Decode(Alpha alpha = e_ignored) const;

private:
    void ReadPalette(std::span<const uint8_t> table, size_t count, bool has_short_entries, Usage usage);
    std::unique_ptr<Bitmap> DecodeRuns() const;
    std::unique_ptr<Bitmap> DecodeIndices() const;
    std::unique_ptr<Bitmap> DecodeColors(Alpha alpha) const;
    size_t GetRowSize() const { return (size_t(m_width) * m_bits + 31) / 32 * 4; }
    const uint8_t* GetRow(int y) const {
        return m_pixels.data() + GetRowSize() * (m_is_top_down ? y : m_height - 1 - y);
    }

    int m_width = 0, m_height = 0, m_bits = 0;
    bool m_is_top_down = false;
    uint32_t m_compression = e_rgb;
    uint32_t m_masks[4] = {};  ///< of blue, green, red and alpha
    std::vector<uint32_t> m_palette;
    std::span<const uint8_t> m_pixels;
};

}  // namespace vnx::Platform
