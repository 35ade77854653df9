#include "PDF/Font/Writing/PDF2XPSFontMap.h"

#include <algorithm>
#include <array>

#include "Common/Limits.h"
#include "Common/Unicode.h"
#include "FontSupport/Sfnt.h"
#include "PDF/Font/FontImpl.h"
#include "SDF/Damage.h"
#include "SDF/StreamFilters.h"

namespace vnx::pdf2xps {
namespace {

constexpr char16_t e_first_private = 0xE000, e_last_private = 0xF8FF;

struct Range {
    char16_t first, last;
};

bool IsInAny(std::span<const Range> ranges, char16_t unit) {
    return std::ranges::any_of(ranges,
                               [unit](const Range& range) { return unit >= range.first && unit <= range.last; });
}

/// What a browser draws otherwise than one glyph after the other: it orders, joins, stacks or hides them.
/// Our glyphs have their final forms and places already.
bool IsReshaped(char16_t unit) {
    static constexpr Range ranges[] = {
        {0x0300, 0x036F}, // combining marks
        {0x0483, 0x0489},
        {0x0590, 0x08FF}, // Hebrew, Arabic, Syriac, Thaana, N'Ko, Samaritan, Mandaic
        {0x0900, 0x109F}, // the Indic scripts, Thai, Lao, Tibetan, Burmese
        {0x1100, 0x11FF}, // Hangul to be joined
        {0x135D, 0x135F},
        {0x1700, 0x18AF}, // the Philippine scripts, Khmer, Mongolian
        {0x1900, 0x1CFF}, // Limbu to the Vedic signs
        {0x1DC0, 0x1DFF},
        {0x200B, 0x200F}, // invisible
        {0x202A, 0x202E},
        {0x2060, 0x206F},
        {0x20D0, 0x20FF},
        {0x302A, 0x302F},
        {0x3099, 0x309A},
        {0xA66F, 0xA67D},
        {0xA800, 0xABFF}, // more Indic scripts, Javanese, Cham
        {0xD7B0, 0xD7FF}, // Hangul to be joined
        {0xFB1D, 0xFDFF}, // Hebrew and Arabic forms
        {0xFE00, 0xFE0F},
        {0xFE20, 0xFE2F},
        {0xFE70, 0xFEFF},
        {0xFFF9, 0xFFFC}
    };
    return IsInAny(ranges, unit);
}

/// What markup can't carry, or readers treat as a blank.
bool IsSpecial(char16_t unit) {
    static constexpr Range ranges[] = {
        {0x0000, 0x0020},
        {0x007F, 0x00A0},
        {0x00AD, 0x00AD},
        {0x2028, 0x2029},
        {0xD800, 0xDFFF},
        {0xFFFE, 0xFFFF}
    };
    return IsInAny(ranges, unit);
}

std::u16string GetText(const PDF::Font& font, uint32_t char_code, bool ignores_tounicode) {
    char16_t units[10];
    int count = 0;
    if (!font.MapToUnicode(char_code, units, std::size(units), count, !ignores_tounicode))
        return {ignores_tounicode ? static_cast<char16_t>(char_code) : u' '};
    return count == 0 || units[0] == 0 || units[0] == u'\uFFFD' ? u" " : std::u16string(units, count);
}

/// Whether the font has a blank of another width under the usual code, to which U+0020 then belongs.
bool HasOtherBlank(const PDF::Font& font, uint32_t char_code) {
    const double width = font.IsSimple() ? font.GetWidth(' ') : 0;
    return width > 0 && width != font.GetWidth(char_code) && GetText(font, ' ', false) == u" ";
}

/// U+E000 and the glyph index where that is free. 0 when no private code is left.
char16_t TakePrivateCode(XPSFont& font, uint32_t glyph_index) {
    const uint32_t usual = e_first_private + glyph_index;
    if (usual <= e_last_private && font.used_cmap_codes.insert(usual).second)
        return usual;
    while (font.last_private_code > e_first_private)
        if (font.used_cmap_codes.insert(--font.last_private_code).second)
            return font.last_private_code;
    return 0;
}

/// 0 when no code is left for the character.
char16_t ChooseCmapCode(XPSFont& font, const PDF::Font& source, uint32_t char_code, XPSFont::CharRecord& record) {
    if (char_code == ' ' && !source.IsVisible(char_code)) {
        record.text = u" ";
        return u' ';
    }
    // Browsers find the letters of "ffi" in its one character.
    const char16_t unit = record.text.size() == 1 ? record.text[0] : Uni::FindLigature(record.text);
    if (unit != 0 && !IsReshaped(unit) && !font.used_cmap_codes.contains(unit)) {
        const bool is_blank = unit == u'\u00A0' || (unit == u' ' && !HasOtherBlank(source, char_code));
        if (!IsSpecial(unit) || (is_blank && !source.IsVisible(char_code))) {
            font.used_cmap_codes.insert(unit);
            return unit;
        }
    }
    return TakePrivateCode(font, record.glyph_index);
}

SDF::Obj* FindProgram(const PDF::Font& font) {
    if (font.GetType() == PDF::Font::e_Type3)
        return nullptr;
    return (font.GetType() == PDF::Font::e_Type0 ? font.GetDescendant() : font).GetEmbeddedFont();
}

}  // namespace

bool XPSFont::IsType3() const { return PDF::FontImpl::FindType(*font_dict) == PDF::Font::e_Type3; }

PDF2XPSFontMap::UsedChar PDF2XPSFontMap::AddChar(const PDF::Font& font, uint32_t char_code, int code_length) {
    XPSFont* target = Find(font);
    if (target)
        if (const auto known = target->chars.find(char_code); known != target->chars.end())
            return {*target, known->second};

    XPSFont::CharRecord record{.text = GetText(font, char_code, m_options.ignores_tounicode),
                               .code_length = code_length};
    if (!target || target->is_closed)
        target = &Create(font);
    const auto set_glyph_index = [&] {
        if (!target->keeps_program)
            record.glyph_index = static_cast<uint32_t>(target->first_use_order.size()) + 1;
        else if (!font.GetGlyphIndex(char_code, record.glyph_index))
            record.glyph_index = 0;
    };
    set_glyph_index();
    record.cmap_code = ChooseCmapCode(*target, font, char_code, record);
    if (record.cmap_code == 0) {
        target = &Create(font);
        set_glyph_index();
        record.cmap_code = ChooseCmapCode(*target, font, char_code, record);
    }
    target->first_use_order.push_back(char_code);
    return {*target, target->chars.emplace(char_code, std::move(record)).first->second};
}

XPSFont* PDF2XPSFontMap::Find(const PDF::Font& font) const {
    const auto found = m_current.find(font.GetSDFObj());
    return found == m_current.end() ? nullptr : found->second;
}

XPSFont& PDF2XPSFontMap::Create(const PDF::Font& font) {
    XPSFont& created = *m_fonts.emplace_back(std::make_unique<XPSFont>());
    created.index = m_next_index++;
    created.font_dict = font.GetSDFObj();
    created.keeps_program = m_options.keeps_programs && !GetCompleteProgram(font).empty();
    m_current[created.font_dict] = &created;
    return created;
}

XPSFont* PDF2XPSFontMap::PopPending() {
    while (m_written < m_fonts.size()) {
        XPSFont& font = *m_fonts[m_written++];
        font.is_closed = !font.keeps_program;  // a whole program lacks nothing
        if (m_options.includes_type3 || !font.IsType3())
            return &font;
    }
    return nullptr;
}

void PDF2XPSFontMap::DiscardSinceMark() {
    while (m_fonts.size() > std::max(m_mark, m_written)) {
        std::erase_if(m_current, [&](const auto& entry) { return entry.second == m_fonts.back().get(); });
        m_fonts.pop_back();
    }
}

std::vector<uint8_t> GetCompleteProgram(const PDF::Font& font) {
    std::vector<uint8_t> file;
    SDF::SurviveDamage([&] {
        SDF::Obj* const program = FindProgram(font);
        if (!program)
            return;
        std::vector<uint8_t> data = SDF::ReadDecodedStream(*program, Common::Limits::e_max_font_bytes);
        const auto tables = FontSupport::Sfnt::ReadTables(data, 0);
        const auto has = [&](std::string_view tag) {
            return std::ranges::count(tables, tag, &FontSupport::Sfnt::Table::tag) > 0;
        };
        static constexpr std::array needed = {"OS/2", "cmap", "head", "hhea", "hmtx", "maxp", "name", "post"};
        if (std::ranges::all_of(needed, has) && (has("CFF ") || (has("glyf") && has("loca"))))
            file = std::move(data);
    });
    return file;
}

}  // namespace vnx::pdf2xps
