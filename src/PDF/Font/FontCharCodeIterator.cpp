#include "PDF/Font/FontCharCodeIterator.h"

#include <freetype/freetype.h>

#include "PDF/Font/FontImpl.h"

namespace vnx::PDF {

FontCharCodeIterator::FontCharCodeIterator(FontImpl& font) : mp_font(&font) {
    const std::lock_guard lock(font.GetFontMutex());
    FT_UInt glyph = 0;
    const FT_ULong code = FT_Get_First_Char(font.GetOpenFace()->GetFace(), &glyph);
    m_char_code = glyph ? static_cast<uint32_t>(code) : e_end;
}

FontCharCodeIterator& FontCharCodeIterator::operator++() {
    if (m_char_code == e_end)
        return *this;
    const std::lock_guard lock(mp_font->GetFontMutex());
    FT_UInt glyph = 0;
    const FT_ULong code = FT_Get_Next_Char(mp_font->GetOpenFace()->GetFace(), m_char_code, &glyph);
    m_char_code = glyph ? static_cast<uint32_t>(code) : e_end;
    return *this;
}

}  // namespace vnx::PDF
