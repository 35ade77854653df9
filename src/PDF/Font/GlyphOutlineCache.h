#pragma once

#include <deque>
#include <list>
#include <memory>
#include <unordered_map>

#include "Common/CommonRect.h"
#include "PDF/PathData.h"

namespace vnx::PDF {

class Font;

/// A glyph as its font delivers it: in font units, with y growing downward. A blank has no operators.
struct CachedGlyphOutline {
    PathData path;
    CommonRect box;
};

/// The outlines of the glyphs that one thread drew last: up to 257 each of 31 fonts. It keeps no font alive.
class GlyphOutlineCache {
public:
    /// Good until the next call.
    const CachedGlyphOutline& GetGlyph(const Font& font, uint32_t char_code);

private:
    struct FontGlyphCache {
        uint64_t serial_number;
        std::unordered_map<uint32_t, std::shared_ptr<const CachedGlyphOutline>> outlines;
        std::deque<uint32_t> codes;  // the oldest first
    };

    FontGlyphCache& SelectFont(const Font& font);

    std::list<FontGlyphCache> m_fonts;  // the most recently used first
};

}  // namespace vnx::PDF
