#pragma once

#include <string>

#include "PDF/Font/Font.h"
#include "PDF/Font/FontDescriptor.h"
#include "PDF/Font/FontProgram.h"

namespace vnx::PDF::Fnt {

/// Writes the dictionaries of a new font for a font program. A document that has such a font already, made since it
/// was last saved, gives that one again.
class FontCreator {
public:
    struct Options {
        bool embed = true;
        bool subset = true;      ///< the next save keeps only the glyphs that were written
        bool shared = true;      ///< false: a new dictionary in any case
        bool to_unicode = true;  ///< false: the caller adds it, for glyph indices
    };

    /// Of a collection, `member` is taken. Throws when `data` is no font.
    FontCreator(SDF::SDFDoc& doc, std::vector<uint8_t> data, Options options, uint32_t member = 0);

    /// A simple font with the program's own encoding.
    SDF::Obj* CreateType1();
    /// A simple font with the encoding of Windows or, if the program has no charmap for that, the next best.
    SDF::Obj* CreateTrueType();
    SDF::Obj* CreateComposite(Font::Encoding encoding);

    /// For each of the 65,536 Unicode values, its glyph in the face's best charmap, high byte first.
    static std::vector<uint8_t> MakeCIDToGIDMap(FT_FaceRec_* face);
    /// A /ToUnicode for glyph indices, by the charmap that is selected in the face.
    static std::string MakeIndicesToUnicode(FT_FaceRec_* face);

private:
    /// What the document has under `kind` for this program, else what `create` makes.
    template <class Create>
    SDF::Obj* FindOrRegisterFontDict(std::string_view kind, Create create);

    /// `glyph_of` gives the glyph of each one-byte code.
    template <class GlyphOf>
    SDF::Obj* WriteSimpleFont(const char* subtype, FontDescriptor& descriptor, GlyphOf glyph_of);
    template <class GlyphOf>
    void WriteDifferences(SDF::Obj& font, GlyphOf glyph_of);
    SDF::Obj* WriteComposite(Font::Encoding encoding);
    double WriteCIDWidths(SDF::Obj& descendant, std::span<const uint8_t> cid_to_gid);
    void WriteDescriptor(SDF::Obj& owner, const FontDescriptor& entries);
    void Embed(SDF::Obj& descriptor);
    bool HasTrueTypeOutlines() const;

    SDF::SDFDoc& m_doc;
    FontProgram m_program;
    FT_FaceRec_* const mp_face;
    const Options m_options;
};

}  // namespace vnx::PDF::Fnt
