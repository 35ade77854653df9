#include "XPS/Elements/XPSFont.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <cmath>

#include "FontSupport/FontCommon.h"
#include "FontSupport/FreeTypeLibrary.h"

namespace vnx::xps {
namespace {

constexpr int e_in_font_units = FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;

struct LineMetrics {
    int ascender, descender;
};

LineMetrics GetLineMetrics(FT_Face face) {
    if (const auto* const os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        os2 && os2->version != 0xFFFF)
        return {os2->sTypoAscender, os2->sTypoDescender};
    return {face->ascender, face->descender};
}

}  // namespace

XPSFont::XPSFont(Package::Font font)
    : m_font(std::move(font)), mp_face(FT::FreeTypeLibrary::GetShared().OpenFace(m_font.program, m_font.face_index)) {
    FontSupport::SelectBestCharmap(mp_face.get());
}

uint32_t XPSFont::FindGlyph(char32_t character) const { return FontSupport::FindGlyph(mp_face.get(), character); }

double XPSFont::ToHundredths(double units) const { return units * 100 / FontSupport::GetUnitsPerEm(mp_face.get()); }

double XPSFont::GetHorizontalAdvance(uint32_t glyph) const {
    VNX_CHECK(FT_Load_Glyph(mp_face.get(), glyph, e_in_font_units) == 0,
              "Font does not contain the given glyph index.");
    return ToHundredths(mp_face->glyph->metrics.horiAdvance);
}

double XPSFont::GetVerticalAdvance(uint32_t glyph) const {
    VNX_CHECK(FT_Load_Glyph(mp_face.get(), glyph, e_in_font_units) == 0,
              "Font does not contain the given glyph index.");
    if (FT_HAS_VERTICAL(mp_face.get()))
        return ToHundredths(mp_face->glyph->metrics.vertAdvance);
    const LineMetrics line = GetLineMetrics(mp_face.get());
    return ToHundredths(line.ascender - line.descender);
}

double XPSFont::GetDescender() const { return ToHundredths(std::abs(GetLineMetrics(mp_face.get()).descender)); }

}  // namespace vnx::xps
