#pragma once

#include <string_view>

#include "FontSupport/FreeTypeLibrary.h"

namespace vnx {

class ShaperFont;

/// A glyph in a run of text; x counts from the start of the run.
struct ShapedGlyph {
    int32_t x, y;
    uint32_t glyph;
    int32_t advance;
};

}  // namespace vnx

namespace vnx::FT {

/// A face for laying out text: unhinted, with a Unicode or else the symbol charmap selected. Its metrics are 26.6
/// pixels at 720 dpi. Failures are `FreeTypeException`s.
class FreeTypeFace {
public:
    static constexpr uint32_t e_resolution = 720;
    static constexpr uint32_t e_initial_size = 12;

    FreeTypeFace(FreeTypeLibrary& library, FreeTypeLibrary::FontData program, long index = 0);
    /// `program` is not copied, and must outlive the face.
    FreeTypeFace(FreeTypeLibrary& library, Common::ByteSpan program, long index = 0);
    ~FreeTypeFace();

    FT_FaceRec_* GetFace() const { return m_face.get(); }
    /// All the bytes that it was opened from: those of the collection, if it is a member of one.
    Common::ByteSpan GetProgram() const { return m_program; }
    /// UTF-8; empty when the font has none.
    std::string GetPostScriptName() const;

    /// In 1/64 point. A new size ends the life of the shaper font.
    void SetCharSize(uint32_t width, uint32_t height);
    /// Makes the characters as high as they are wide.
    void ApplySize() { SetCharSize(m_char_width, m_char_width); }
    ShaperFont& GetShaperFont();

    /// 0 when the font lacks the character.
    uint32_t GetGlyphIndex(char32_t unicode) const;
    /// In thousandths of an em, whatever the size; 0 for an index that the font doesn't have.
    double GetGlyphWidth(uint32_t glyph) const;
    /// Leaves the glyph in the face's slot.
    void LoadGlyph(uint32_t glyph, int32_t extra_flags = 0);
    /// One glyph for each byte, of a symbol font.
    std::vector<ShapedGlyph> GetGlyphRun(std::string_view bytes);

private:
    void SelectCharmap();

    FreeTypeLibrary::FontData mp_program_owner;
    Common::ByteSpan m_program;
    FacePtr m_face;
    std::unique_ptr<ShaperFont> mp_shaper_font;
    uint32_t m_char_width = e_initial_size;
    uint32_t m_char_height = 0;  // not set yet
};

}  // namespace vnx::FT
