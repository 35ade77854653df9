#pragma once

#include "PDF/Font/Type1Font.h"

namespace vnx::PDF::Fnt {

/// The standard fonts that the library carries, with their programs. Each is made when it is first asked for, serves
/// all documents and threads, and lives as long as the process.
class StdFontSingleton {
public:
    /// Null for `e_null`.
    static Type1Font* Get(Font::StandardType1Font type);
    /// Its dictionary in the built-in resource document.
    static SDF::Obj& GetDict(Font::StandardType1Font type);

    /// Fills the empty `path` with the outline of a glyph, in thousandths of an em. False for a name that the font
    /// lacks.
    static bool GetGlyphPath(Font::StandardType1Font type, const char* glyph_name, PathData& path);
};

}  // namespace vnx::PDF::Fnt
