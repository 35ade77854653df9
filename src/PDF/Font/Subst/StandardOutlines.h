#pragma once

#include <string_view>
#include <vector>

#include "Common/ByteSpan.h"
#include "PDF/PathData.h"

namespace vnx::PDF::Fnt {

/// The Latin glyphs of a standard font, as the build unpacked them from its program. Loading FreeType and opening a
/// Type 1 program took three quarters of the time for a small page (measured); these need neither, nor a lock.
class StandardOutlines {
public:
    /// `packed` begins with the number of glyphs (two bytes), and for each, in the order of their names, the length of
    /// the name (one byte), the numbers of operators and of coordinates (two each), and the name. The operators and the
    /// coordinates (two bytes each, signed) of all follow, so that only the glyphs in use are ever read. It must
    /// outlive this object.
    explicit StandardOutlines(Common::ByteSpan packed);

    /// Fills the empty `path`, in thousandths of an em. False when the glyph isn't among them.
    bool GetGlyphPath(std::string_view name, PathData& path) const;

private:
    struct Glyph {
        std::string_view name;
        Common::ByteSpan operators, coordinates;
    };

    std::vector<Glyph> m_glyphs;
};

}  // namespace vnx::PDF::Fnt
