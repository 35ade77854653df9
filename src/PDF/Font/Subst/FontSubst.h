#pragma once

#include <memory>

#include "PDF/PathData.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {
class FontImpl;
}

namespace vnx::PDF::Fnt {

/// What a substitute is asked to draw.
struct SubstGlyph {
    uint32_t code;  ///< a Unicode character, unless it is a glyph index
    bool is_glyph_index = false;
    double width;                ///< the room that the document gives it, in thousandths of an em
    const char* name = nullptr;  ///< in a simple font
};

/// Stands in for the program of a font that has none. It is used under the mutex of that font.
class FontSubst {
public:
    virtual ~FontSubst() = default;

    /// The first that can be had of: the file that the host registered for the font's name, the one for its character
    /// ordering, the standard font of that name, an installed font, a standard font of its kind.
    static std::unique_ptr<FontSubst> Choose(FontImpl& font);

    virtual uint16_t GetUnitsPerEm() const { return 1000; }
    /// `path` is empty at first.
    virtual bool GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) = 0;
    /// In thousandths of an em.
    virtual uint32_t GetGlyphWidth(char32_t character) = 0;
    virtual void InitDescriptor(SDF::Obj& descriptor) = 0;
};

}  // namespace vnx::PDF::Fnt
