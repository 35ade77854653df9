#include "PDF/Font/Type3Font.h"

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
    else if (text.is_known && text.count == 1 && FindTeXSign(out[0]))
        out[0] = FindTeXSign(out[0]);
    if (text.is_known || char_code < ' ' || char_code > '~')
        return text;

    // Producers of bitmap fonts name the glyphs anyhow, but leave them at the codes that they have in ASCII.
    out[0] = static_cast<char16_t>(char_code);
    return {1, true};
}

uint16_t Type3Font::GetUnitsPerEm() { VNX_THROW("GetUnitsPerEm() can't be applied to Type3 font."); }

bool Type3Font::GetGlyphPath(uint32_t, PathData&, bool, bool, int*) {
    VNX_THROW("GetGlyphPath() can't be applied to Type3 font.");
}

SDF::Obj* Type3Font::GetEmbeddedFont() const { VNX_THROW("GetEmbeddedFont() can't be applied to Type3 font."); }

int Type3Font::GetEmbeddedFontBufSize() const { VNX_THROW("GetEmbeddedFontBufSize() can't be applied to Type3 font."); }

}  // namespace vnx::PDF::Fnt
