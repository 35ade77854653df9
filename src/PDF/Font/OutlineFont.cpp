#include "PDF/Font/OutlineFont.h"

#include <freetype/freetype.h>
#include <freetype/ttnameid.h>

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
    const char16_t ligature = Uni::FindLigature(text);
    return ligature ? ligature : text[0];
}

void SelectBuiltInEncoding(FT_Face face) {
    const std::span charmaps(face->charmaps, face->num_charmaps);
    const auto built_in = std::ranges::find(charmaps, TT_PLATFORM_ADOBE, &FT_CharMapRec::platform_id);
    if (!charmaps.empty())
        FT_Set_Charmap(face, built_in != charmaps.end() ? *built_in : charmaps[0]);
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
        m_charmaps.emplace(face, UsageOfCharmaps());
    else
        SelectBuiltInEncoding(face);
}

TrueTypeCharmaps::Usage OutlineFont::UsageOfCharmaps() const {
    using enum TrueTypeCharmaps::Usage;
    if (!mp_named_encoding)
        return m_has_differences && !IsSymbolic() ? e_names : e_codes;
    return IsSymbolic() ? e_symbolic_names : mp_named_encoding == &mac_roman_encoding ? e_mac_names : e_names;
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
        return m_type == Font::e_TrueType && IsSymbolic() ? win_ansi_encoding : standard_encoding;

    GlyphNames names{};
    for (uint32_t code = 0; !m_charmaps && code < e_code_count; ++code) {
        const uint32_t glyph = FT_Get_Char_Index(program->GetFace(), code);
        if (const std::string name = glyph ? program->GetGlyphName(glyph) : ""; !name.empty())
            names[code] = KeepName(name);
    }
    return names;
}

void OutlineFont::CompleteNames(GlyphNames& names) {
    // A TrueType program has no encoding of its own: its codes are taken for those of its charmap's platform.
    if (mp_named_encoding || !LoadFace() || !m_charmaps)
        return;
    const GlyphNames& usual = m_charmaps->PrefersMac() ? mac_roman_encoding : win_ansi_encoding;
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
    const char* name = GetNames()[code];
    if (program.GetFace()->num_charmaps == 0 && !FT_HAS_GLYPH_NAMES(program.GetFace()))
        return code;  // all that such a program knows of its glyphs is their numbers

    uint32_t glyph = 0;
    if (m_charmaps)
        glyph = m_charmaps->FindGlyph({code, m_is_name_guessed[code] ? nullptr : name, GetNamedCharacter(code)});
    return glyph || !name ? glyph : program.FindNamedGlyph(name);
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
