#include "PDF/Font/Subst/StandardSubstitute.h"

#include "PDF/Font/FontDescriptor.h"
#include "PDF/Font/Subst/AbsentFonts.h"
#include "PDF/Font/Subst/StdFontSingleton.h"
#include "PDF/Font/Tables/StdFontInfo.h"

namespace vnx::PDF::Fnt {

namespace {

char32_t GetCharacter(const SubstGlyph& glyph) {
    return glyph.is_glyph_index ? GuessCharacterOfGlyph(glyph.code) : glyph.code;
}

}  // namespace

bool StandardSubstitute::GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool) {
    const char32_t character = GetCharacter(glyph);
    const bool fits = glyph.name && (m_goes_by_names || GlyphNameToUnicode(glyph.name) == character);
    const char* name = fits ? glyph.name : FindGlyphName(character);
    if (!name)
        return false;
    return std::string_view(name) == "space" || StdFontSingleton::GetGlyphPath(m_type, name, path);
}

uint32_t StandardSubstitute::GetGlyphWidth(char32_t character) {
    return GetBase14Font(m_type).widths.Find(FindGlyphName(character)).value_or(1000);
}

void StandardSubstitute::InitDescriptor(SDF::Obj& descriptor) {
    const StdFontInfo& font = GetBase14Font(m_type);
    const std::string_view name = font.name;

    FontDescriptor entries;
    entries.font_name = name;
    entries.flags = (name.starts_with("Courier") ? FontImpl::e_fixed_width | FontImpl::e_serif : 0) |
                    (name.ends_with("Oblique") || name.ends_with("Italic") ? FontImpl::e_italic : 0);
    entries.bbox = {font.bbox[0], font.bbox[1], font.bbox[2], font.bbox[3]};
    entries.ascent = entries.cap_height = font.ascent;
    entries.descent = font.descent;
    entries.stem_v = font.widths.Find("l").value_or(0);
    entries.avg_width = entries.max_width = font.widths.Find("X").value_or(0);
    entries.Write(descriptor);
}

}  // namespace vnx::PDF::Fnt
