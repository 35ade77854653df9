#pragma once

#include <bitset>

#include "PDF/Font/SimpleFont.h"
#include "PDF/Font/TrueTypeCharmaps.h"

namespace vnx::PDF::Fnt {

/// A simple font whose glyphs come from a font program or a substitute: the common part of Type 1 and TrueType fonts.
///
/// Documents often embed a program of the other kind. So it is the program that decides how a code finds its glyph:
/// by name in a PostScript font, through one of its charmaps in a TrueType font.
class OutlineFont : public SimpleFont {
public:
    Font::Type GetType() const final { return m_type; }
    std::optional<uint32_t> GetGlyphIndex(uint32_t char_code) override;

protected:
    OutlineFont(SDF::Obj& font_dict, Font::Type type);

    /// The last step of the constructor of a kind, since it may open the program.
    void InitWidths();

private:
    void OnProgramOpened(FontProgram& program) final;
    TrueTypeCharmaps::Usage UsageOfCharmaps() const;

    GlyphNames GetBaseNames(const GlyphNames* named) final;
    void CompleteNames(GlyphNames& names) final;
    uint32_t FindGlyph(FontProgram& program, uint8_t code);
    double MeasureGlyph(uint8_t code);
    std::optional<SubstGlyph> DescribeSubstGlyph(uint32_t char_code) final;

    const Font::Type m_type;
    std::optional<TrueTypeCharmaps> m_charmaps;  ///< none for a program whose glyphs go by their names
    std::bitset<e_code_count> m_is_name_guessed;
    std::array<std::optional<uint32_t>, e_code_count> m_glyphs;
};

}  // namespace vnx::PDF::Fnt
