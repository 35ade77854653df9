#include "PDF/Font/OutlineFont.h"

#include <freetype/freetype.h>

#include <algorithm>

#include "Common/Unicode.h"
#include "FontSupport/FontCommon.h"
#include "PDF/Font/Tables/StdFontInfo.h"

namespace vnx::PDF::Fnt {
namespace {

/// The presentation form for the letters of a ligature, else the first character.
char32_t ToOneCharacter(std::u16string_view text) {
    if (text.size() > 1 && Uni::IsHighSurrogate(text[0]))
        return Uni::CombineSurrogates(text[0], text[1]);
    for (char16_t ligature = 0xFB00; text.size() > 1 && ligature <= 0xFB17; ++ligature)
        if (Uni::DecomposeLigature(ligature) == text)
            return ligature;
    return text[0];
}

}  // namespace

OutlineFont::OutlineFont(SDF::Obj& font_dict, Font::Type type) : SimpleFont(font_dict), m_type(type) {
    m_base14_type = GetStandardFontType(GetName());
    if (m_base14_type != Font::e_null && !GetDescriptor()) {
        const StdFontInfo& standard = GetBase14Font(m_base14_type);
        m_ascent = standard.ascent;
        m_descent = standard.descent;
        m_bbox = Rect(standard.bbox[0], standard.bbox[1], standard.bbox[2], standard.bbox[3]);
    }
}

// ---- Widths

void OutlineFont::InitWidths() {
    if (ReadWidths())
        return;
    for (uint32_t code = 0; code < e_code_count; ++code)
        m_widths[code] = MeasureGlyph(code);
}

double OutlineFont::MeasureGlyph(uint8_t code) {
    if (m_base14_type != Font::e_null) {
        const GlyphWidthTable& widths = GetBase14Font(m_base14_type).widths;
        if (const auto width = widths.Find(GetNames()[code]))
            return *width;
        const bool is_white_space = std::string_view("\0\t\n\f\r ", 6).find(code) != std::string_view::npos;
        return is_white_space ? *widths.Find("space") : GetMissingWidth();
    }

    // Only the standard fonts may do without widths, but forms and old producers leave them out of others too.
    if (const FontProgram* program = LoadFace())
        return FontSupport::GetGlyphWidth(program->GetFace(), *GetGlyphIndex(code)).value_or(GetMissingWidth());
    const char32_t character = GetNamedCharacter(code);
    return character && GetMissingWidth() == 0 ? GetSubstGlyphWidth(character) : GetMissingWidth();
}

// ---- The charmap

void OutlineFont::OnProgramOpened(FontProgram& program) {
    const FT_Face face = program.GetFace();
    if (FT_IS_SFNT(face) && (m_type == Font::e_TrueType || !FontSupport::IsCompactFont(face)))
        SelectTrueTypeCharmap(face);
    else
        SelectPostScriptCharmap(face);
}

void OutlineFont::SelectPostScriptCharmap(FT_Face face) {
    const std::span charmaps(face->charmaps, face->num_charmaps);
    constexpr int e_adobe_platform = 7;
    const auto built_in = std::ranges::find(charmaps, e_adobe_platform, &FT_CharMapRec::platform_id);
    if (!charmaps.empty())
        FT_Set_Charmap(face, built_in != charmaps.end() ? *built_in : charmaps[0]);
}

void OutlineFont::SelectTrueTypeCharmap(FT_Face face) {
    FT_CharMap unicode = nullptr, mac = nullptr, symbol = nullptr;
    for (const FT_CharMap map : std::span(face->charmaps, face->num_charmaps)) {
        if (map->platform_id == 0 || (map->platform_id == 3 && map->encoding_id == 1))
            unicode = map;
        else if (map->platform_id == 1 && map->encoding_id == 0)
            mac = map;
        else if (map->platform_id == 3 && map->encoding_id == 0)
            symbol = map;
    }

    const auto select = [&](FT_CharMap map, Lookup lookup) {
        m_lookup = lookup;
        return map && !FT_Set_Charmap(face, map);
    };
    const bool names_count = (mp_named_encoding || m_has_differences) && !HasFlag(e_symbolic);
    if (names_count ? mp_named_encoding == &mac_roman_encoding && select(mac, Lookup::e_mac_charmap)
                    : select(symbol, Lookup::e_by_code))
        return;
    if (select(unicode, Lookup::e_unicode_charmap) || select(mac, Lookup::e_mac_charmap) ||
        select(symbol, Lookup::e_by_code))
        return;
    select(face->num_charmaps > 0 ? face->charmaps[0] : nullptr, Lookup::e_by_code);
}

// ---- Glyph names

GlyphNames OutlineFont::GetBaseNames(const GlyphNames* named) {
    const bool has_own_encoding = m_base14_type == Font::e_symbol || m_base14_type == Font::e_zapf_dingbats;
    if (has_own_encoding && !LoadFace())
        return GetBase14Font(m_base14_type).encoding;
    if (named)
        return *named;

    const FontProgram* program = LoadFace();
    if (!program)
        return m_type == Font::e_TrueType ? win_ansi_encoding : standard_encoding;

    GlyphNames names{};
    for (uint32_t code = 0; m_lookup == Lookup::e_by_name && code < e_code_count; ++code) {
        const uint32_t glyph = FT_Get_Char_Index(program->GetFace(), code);
        if (const std::string name = glyph ? program->GetGlyphName(glyph) : ""; !name.empty())
            names[code] = KeepName(name);
    }
    return names;
}

void OutlineFont::CompleteNames(GlyphNames& names) {
    // A TrueType program has no encoding of its own: its codes are taken for those of its charmap's platform.
    if (mp_named_encoding || !LoadFace() || m_lookup == Lookup::e_by_name)
        return;
    const GlyphNames& usual = m_lookup == Lookup::e_mac_charmap ? mac_roman_encoding : win_ansi_encoding;
    for (uint32_t code = 0; code < e_code_count; ++code) {
        m_is_name_guessed[code] = !names[code];
        if (!names[code])
            names[code] = usual[code];
    }
}

// ---- Glyphs

std::optional<uint32_t> OutlineFont::GetGlyphIndex(uint32_t char_code) {
    const std::lock_guard lock(m_mutex);
    FontProgram* program = LoadFace();
    if (!program || char_code >= e_code_count)
        return std::nullopt;
    if (!m_glyphs[char_code])
        m_glyphs[char_code] = FindGlyph(*program, char_code);
    return m_glyphs[char_code];
}

uint32_t OutlineFont::FindGlyph(FontProgram& program, uint8_t code) {
    const FT_Face face = program.GetFace();
    const char* name = GetNames()[code];
    if (face->num_charmaps == 0 && !FT_HAS_GLYPH_NAMES(face))
        return code;  // all that such a program knows of its glyphs is their numbers
    if (m_lookup == Lookup::e_by_name)
        return name ? program.FindNamedGlyph(name) : 0;

    const uint32_t glyph = FindInCharmap(face, code);
    return glyph || !name ? glyph : program.FindNamedGlyph(name);
}

uint32_t OutlineFont::FindInCharmap(FT_Face face, uint8_t code) {
    const char* name = m_is_name_guessed[code] ? nullptr : GetNames()[code];
    uint32_t glyph = 0;
    if (name && m_lookup == Lookup::e_mac_charmap) {
        if (const auto mac_code = FindCode(mac_roman_encoding, name))
            glyph = FontSupport::FindGlyph(face, *mac_code);
    } else if (name && m_lookup == Lookup::e_unicode_charmap) {
        const auto find = [&](char32_t character) { return character ? FontSupport::FindGlyph(face, character) : 0; };
        glyph = find(GlyphNameToUnicode(name));
        if (!glyph)
            glyph = FT_Get_Name_Index(face, name);
        // Only now the plain letter for "a.sc" or "Asmall", and for a midline ellipsis the one on the base line.
        if (!glyph)
            glyph = find(GetNamedCharacter(code) == U'\u22EF' ? U'\u2026' : GetNamedCharacter(code));
    }
    return glyph ? glyph : FontSupport::FindGlyph(face, code);
}

std::optional<SubstGlyph> OutlineFont::DescribeSubstGlyph(uint32_t char_code) {
    if (char_code >= e_code_count)
        return std::nullopt;
    SubstGlyph glyph{.code = char_code, .width = m_widths[char_code], .name = GetNames()[char_code]};

    // It is the glyph name that says what to draw; /ToUnicode only helps where that says nothing.
    char16_t units[5];
    UnicodeText text = MapToUnicode(char_code, units, false);
    if (!text.is_known)
        text = MapToUnicode(char_code, units, true);
    if (text.is_known)
        glyph.code = ToOneCharacter({units, text.count});
    else if ((char_code < 30 && !IsSymbolic()) || (glyph.name && std::string_view(glyph.name) == ".notdef"))
        return std::nullopt;
    return glyph;
}

}  // namespace vnx::PDF::Fnt
