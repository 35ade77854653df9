#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "PDF/Render/PDFAGG/Geometry/ScanConverter.h"

namespace vnx::PDF {

class Font;
class RenderContext;

/// The coverage of small glyphs, ready to be painted. A page shows few glyphs many times, and painting one from here
/// costs a small part of scan-converting it. Glyphs are placed to the nearest quarter of a pixel.
class GlyphCoverageCache {
public:
    /// Makes a font at one size and slant current. `mtx` leads from its units to the device; its translation is
    /// ignored.
    void Select(const Font& font, const Common::Matrix2D& mtx);

    /// The glyph of the current font whose origin is at `origin` of the device, good until the next call.
    /// Without pixels for a blank. Nothing when the glyph is too large to keep or too far away: draw its outline.
    std::optional<PixelBuffer> Get(RenderContext& context, const Font& font, uint32_t char_code, Point origin);

private:
    struct Glyph {
        PixelBox box;  // relative to the pixel of the origin
        size_t offset = 0;
        bool is_too_large = false;
    };
    using Glyphs = std::unordered_map<uint64_t, Glyph>;

    struct Strike {
        uint64_t font = 0;
        std::array<float, 4> mtx{};

        auto operator<=>(const Strike&) const = default;
    };

    Glyph Render(RenderContext& context, const Font& font, uint32_t char_code, Point origin);

    std::map<Strike, Glyphs> m_strikes;
    Strike m_strike;
    Glyphs* mp_glyphs = nullptr;
    std::vector<uint8_t> m_covers;
    size_t m_entry_count = 0;
    ScanConverter m_shape;
};

}  // namespace vnx::PDF
