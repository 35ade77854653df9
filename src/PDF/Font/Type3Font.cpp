#include "PDF/Font/Type3Font.h"

#include <algorithm>
#include <charconv>
#include <ranges>

#include "SDF/Damage.h"
#include "SDF/Parser/Lexer.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Fnt {
namespace {

using namespace std::string_view_literals;

/// A glyph procedure begins with "d0" or "d1", whose first operand is the width.
double ReadDeclaredWidth(const SDF::Obj& procedure) {
    constexpr uint64_t e_max_bytes = 1 << 20;
    double width = 0;
    SDF::SurviveDamage(procedure, [&] {
        const std::vector<uint8_t> content = SDF::ReadDecodedStream(procedure, e_max_bytes);
        if (SDF::Lexer lexer(content); lexer.Next() == SDF::Lexer::e_number)
            width = lexer.GetNumber();
    });
    return width;
}

/// What the bitmap fonts of TeX have in place of a control character, or 0. Left out is what differs between its two
/// encodings, which have the ligatures in different places.
char16_t FindTeXSign(char16_t control) {
    constexpr std::u16string_view signs =
        u"\0\0\0\0\0\0\0\0\0\0\0\uFB00\uFB01\uFB02\uFB03\uFB04"
        u"\u201C\u201D\0\0\0\u2013\u2014\0\0\0\0\uFB00\uFB01\uFB02\uFB03\uFB04"sv;
    // Of its font of symbols: marks of footnotes, and the bullet before the items of a list.
    constexpr std::u16string_view symbols = u"\u2020\u2021\u2016\u2030\u2022";
    constexpr char16_t e_first_symbol = 0x84;
    if (control >= e_first_symbol && control < e_first_symbol + symbols.size())
        return symbols[control - e_first_symbol];
    return control < signs.size() ? signs[control] : 0;
}

/// What text in the older of the two has where newer encodings have something else, or 0.
char16_t FindOldTeXSign(char16_t code) {
    constexpr std::u16string_view signs =
        u"\u0131\u0237`\u00B4\u02C7\u02D8\u00AF\u02DA\u00B8\u00DF\u00E6\u0153\u00F8\u00C6\u0152\u00D8"sv;
    constexpr char16_t e_first_sign = 0x10;
    constexpr std::u16string_view codes = u"\"<>\\^_{|}~";
    constexpr std::u16string_view meanings = u"\u201D\u00A1\u00BF\u201C\u02C6\u02D9\u2013\u2014\u02DD\u02DC";
    static_assert(codes.size() == meanings.size());
    if (const size_t place = codes.find(code); place != codes.npos)
        return meanings[place];
    return code >= e_first_sign && code < ' ' ? signs[code - e_first_sign] : 0;
}

/// 12 for "#0C", as some producers write what they don't want in a name. 0 for other names.
char16_t ReadHexName(const char* name) {
    const std::string_view digits = name && name[0] == '#' ? name + 1 : "";
    uint16_t code = 0;
    return digits.size() == 2 && std::from_chars(digits.begin(), digits.end(), code, 16).ptr == digits.end() ? code : 0;
}

}  // namespace

Type3Font::Type3Font(SDF::Obj& font_dict) : SimpleFont(font_dict), m_char_procs(*font_dict.GetValue("CharProcs")) {
    m_name = GetNameOrString(font_dict.FindObj("Name"));
    m_bbox = ReadFontBBox(font_dict);
    if (ReadWidths())
        return;
    for (uint32_t code = 0; code < e_code_count; ++code)
        if (const SDF::Obj* procedure = GetType3GlyphStream(code))
            m_widths[code] = ReadDeclaredWidth(*procedure);
}

SDF::Obj* Type3Font::GetType3GlyphStream(uint32_t char_code) {
    VNX_CHECK(char_code < e_code_count, "Invalid charcode");
    Once(m_has_procedures, [&] {
        for (uint32_t code = 0; code < e_code_count; ++code)
            if (const char* name = GetNames()[code])
                m_procedures[code] = m_char_procs.FindStream(name);
    });
    return m_procedures[char_code];
}

Common::Matrix2D Type3Font::GetType3FontMatrix() const {
    SDF::Obj* matrix = m_dict.FindArray("FontMatrix");
    return matrix ? MatrixFromArray(matrix) : Common::Matrix2D(0.001, 0, 0, 0.001, 0, 0);
}

FontImpl::UnicodeText Type3Font::MapToUnicode(uint32_t char_code, std::span<char16_t> out, bool use_tounicode) {
    if (char_code >= e_code_count)
        return WriteUnknown(char_code, out);
    UnicodeText text = SimpleFont::MapToUnicode(char_code, out, use_tounicode);
    if (text.is_known && text.count == 1 && out[0] < ' ' && char_code > ' ' && m_dict.FindObj("ToUnicode"))
        text.is_known = false;  // no letter is a control character
    if (text.is_known && text.count > 1)
        return text;

    // Producers of bitmap fonts name the glyphs anyhow, but leave them at the codes that they have in ASCII.
    const bool is_ascii = char_code >= ' ' && char_code <= '~';
    const char16_t character = text.is_known ? out[0] : is_ascii ? char_code : ReadHexName(GetNames()[char_code]);
    const char16_t sign = FindSign(character);
    if (!sign && !text.is_known && !is_ascii)
        return text;
    out[0] = sign ? sign : character;
    return {1, true};
}

char16_t Type3Font::FindSign(char16_t character) {
    constexpr char16_t e_dieresis = 0x7F;
    if (character == e_dieresis)
        return GetTeXKind() == e_other ? 0 : u'\u00A8';
    const char16_t old_sign = FindOldTeXSign(character);
    return old_sign && GetTeXKind() == e_old_text ? old_sign : FindTeXSign(character);
}

Type3Font::TeXKind Type3Font::GetTeXKind() {
    Once(m_has_tex_kind, [&] {
        const auto has_glyph = [&](uint32_t code) { return GetType3GlyphStream(code) != nullptr; };
        const auto is_named_by_code = [&](uint32_t code) {
            return has_glyph(code) && (GetNamedCharacter(code) == code || ReadHexName(GetNames()[code]) == code);
        };
        if (m_dict.FindObj("ToUnicode") || std::ranges::any_of(std::views::iota(0x80u, e_code_count), has_glyph))
            return;
        // Typewriter fonts have no ligatures, and mathematical ones have letters in their place, but no full stop.
        const bool has_ligatures = std::ranges::any_of(std::array{0x0B, 0x0C, 0x0E, 0x0F}, is_named_by_code);
        m_tex_kind = has_ligatures && has_glyph('e') && (has_glyph('.') || has_glyph(',')) ? e_old_text : e_old;
    });
    return m_tex_kind;
}

uint16_t Type3Font::GetUnitsPerEm() { VNX_THROW("GetUnitsPerEm() can't be applied to Type3 font."); }

bool Type3Font::GetGlyphPath(uint32_t, PathData&, bool, bool, int*) {
    VNX_THROW("GetGlyphPath() can't be applied to Type3 font.");
}

SDF::Obj* Type3Font::GetEmbeddedFont() const { VNX_THROW("GetEmbeddedFont() can't be applied to Type3 font."); }

int Type3Font::GetEmbeddedFontBufSize() const { VNX_THROW("GetEmbeddedFontBufSize() can't be applied to Type3 font."); }

}  // namespace vnx::PDF::Fnt
