#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"

namespace vnx::PDF {

class SharedGlyphBitmaps;

/// Small glyphs, ready to be painted. A page shows few glyphs many times, and painting one from here costs a small
/// part of drawing it. Glyphs are placed to the nearest quarter of a pixel.
class GlyphBitmapCache {
public:
    /// Where a glyph may lie around its origin.
    static constexpr CommonRect room{-128, -128, 128, 128};

    /// Draws the glyphs that are not there yet.
    class Source {
    public:
        /// Draws a glyph into pixels from `Allocate`, with its origin at `origin`, which lies within pixel (0, 0).
        /// False when the glyph can't be kept as a bitmap.
        virtual bool Draw(GlyphBitmapCache& cache, Point origin) = 0;
        /// Where a glyph whose pixels depend on nothing but font and matrix is looked up first, and left for others.
        virtual SharedGlyphBitmaps* GetShared() const { return nullptr; }

    protected:
        ~Source() = default;
    };

    /// Makes a font at one size and slant current, and returns the matrix by which its glyphs are to be drawn: `mtx`
    /// without its translation. `variant` stands for all else that the pixels depend on.
    Common::Matrix2D Select(uint64_t font, const Common::Matrix2D& mtx, int components = 1, uint64_t variant = 0);

    /// The glyph of the current font whose origin is at `origin` of the device, good until the next call.
    /// Nothing when it has to be drawn in place.
    std::optional<PixelBuffer> Get(uint32_t char_code, Point origin, Source&& source);

    /// For a `Source`: zeros over `box` and perhaps a few columns to its right.
    PixelBuffer Allocate(PixelBox box);

private:
    struct Glyph {
        PixelBox box;  // relative to the pixel of the origin
        size_t offset = 0;
        bool is_kept = true;
    };
    using Glyphs = std::unordered_map<uint64_t, Glyph>;

    struct Strike {
        uint64_t font = 0, variant = 0;
        int components = 1;
        std::array<float, 4> mtx{};

        auto operator<=>(const Strike&) const = default;
    };

    Glyphs& GetCurrentGlyphs();
    bool TakeOrDraw(uint64_t key, Point origin, Source& source);
    PixelBuffer View(const Glyph& glyph, int x, int y);

    std::map<Strike, Glyphs> m_strikes;
    Strike m_strike;
    Glyphs* mp_glyphs = nullptr;
    Glyph m_allocated;
    std::vector<uint8_t> m_bytes;
    size_t m_entry_count = 0;
};

}  // namespace vnx::PDF
