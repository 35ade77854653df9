#include "PDF/Font/TrueTypeCharmaps.h"

#include <freetype/freetype.h>
#include <freetype/tttables.h>

#include <array>
#include <span>

#include "FontSupport/FontCommon.h"
#include "PDF/Font/Tables/GlyphNames.h"

namespace vnx::PDF::Fnt {

TrueTypeCharmaps::TrueTypeCharmaps(FT_Face face, Usage usage) : mp_face(face), m_usage(usage) {
    // For a program without a Unicode charmap FreeType makes one up from the glyph names; that one has no format.
    std::array<FT_CharMap, e_other + 1> found{};
    for (const FT_CharMap map : std::span(face->charmaps, face->num_charmaps))
        if (FT_Get_CMap_Format(map) >= 0 && !FT_Set_Charmap(face, map))
            found[GetKind(*map)] = map;

    const auto order = usage == Usage::e_names       ? std::array{e_unicode, e_mac, e_symbol, e_other}
                       : usage == Usage::e_mac_names ? std::array{e_mac, e_unicode, e_symbol, e_other}
                                                     : std::array{e_symbol, e_unicode, e_mac, e_other};
    for (const Kind kind : order)
        if (found[kind] && (kind != e_other || m_charmaps.empty()))
            m_charmaps.push_back({found[kind], kind});
    if (!m_charmaps.empty())
        FT_Set_Charmap(face, m_charmaps[0].handle);
}

TrueTypeCharmaps::Kind TrueTypeCharmaps::GetKind(const FT_CharMapRec& charmap) {
    if (charmap.platform_id == 0 ||
        (charmap.platform_id == 3 && (charmap.encoding_id == 1 || charmap.encoding_id == 10)))
        return e_unicode;
    if (charmap.encoding_id != 0)
        return e_other;
    return charmap.platform_id == 1 ? e_mac : charmap.platform_id == 3 ? e_symbol : e_other;
}

uint32_t TrueTypeCharmaps::FindGlyph(const Code& code) const {
    if (m_charmaps.empty())
        return 0;
    uint32_t glyph = FindInFirstChoice(code);
    for (auto next = m_charmaps.begin() + 1; !glyph && next != m_charmaps.end(); ++next) {
        FT_Set_Charmap(mp_face, next->handle);
        glyph = code.name && next->kind != e_symbol ? FindByName(next->kind, code)
                                                    : FontSupport::FindGlyph(mp_face, code.value);
    }
    FT_Set_Charmap(mp_face, m_charmaps[0].handle);
    return glyph;
}

uint32_t TrueTypeCharmaps::FindInFirstChoice(const Code& code) const {
    const uint32_t by_code = FontSupport::FindGlyph(mp_face, code.value);
    if (!code.name || (by_code && m_usage == Usage::e_codes))
        return by_code;
    const uint32_t by_name = FindByName(m_charmaps[0].kind, code);
    return by_name ? by_name : by_code;
}

/// In the selected charmap, which is of that kind.
uint32_t TrueTypeCharmaps::FindByName(Kind kind, const Code& code) const {
    const auto find = [&](uint32_t value) { return value ? FontSupport::FindGlyph(mp_face, value) : 0; };
    if (kind != e_unicode && kind != e_mac)
        return 0;

    uint32_t glyph =
        find(kind == e_mac ? FindCode(mac_roman_encoding, code.name).value_or(0) : GlyphNameToUnicode(code.name));
    if (!glyph)
        glyph = FT_Get_Name_Index(mp_face, code.name);
    // Only now the plain letter for "a.sc" or "Asmall", and for a midline ellipsis the one on the base line.
    if (!glyph && kind == e_unicode)
        glyph = find(code.character);
    if (!glyph && kind == e_unicode && code.character == U'\u22EF')
        glyph = find(U'\u2026');
    return glyph;
}

}  // namespace vnx::PDF::Fnt
