#pragma once

#include <forward_list>

#include "PDF/Font/FontImpl.h"
#include "PDF/Font/Tables/GlyphNames.h"

namespace vnx::PDF::Fnt {

/// The base of the fonts whose codes are single bytes. It knows the glyph name, width and character of each code.
class SimpleFont : public FontImpl {
public:
    bool IsSimple() const override { return true; }
    Font::StandardType1Font GetStandardType1FontType() const override { return m_base14_type; }
    FontChar ReadChar(std::span<const uint8_t> text) override { return {text[0], 1, m_widths[text[0]]}; }
    double GetWidth(uint32_t char_code) override { return char_code < e_code_count ? m_widths[char_code] : 0; }
    double GetMaxWidth() override;
    UnicodeText MapToUnicode(uint32_t char_code, std::span<char16_t> out, bool use_tounicode) override;
    std::optional<uint32_t> MapUnicodeToCharCode(char16_t unicode) override;
    const char* const* GetEncoding() override { return GetNames().data(); }

    /// The names that /Differences gives; null for all other codes.
    const GlyphNames& GetDifferences() const { return m_differences; }

protected:
    static constexpr uint32_t e_code_count = 256;

    explicit SimpleFont(SDF::Obj& font_dict);

    /// False when the dictionary has no /Widths; all codes have the missing width then.
    bool ReadWidths();

    /// The glyph names of all codes. The first call may open the program.
    const GlyphNames& GetNames();
    /// The names before the differences are applied: `named` is the encoding that the dictionary names, or null.
    virtual GlyphNames GetBaseNames(const GlyphNames* named) { return named ? *named : GlyphNames{}; }
    /// Gives names to codes that the dictionary leaves without.
    virtual void CompleteNames(GlyphNames&) {}
    /// A copy that lives as long as the font.
    const char* KeepName(std::string_view name) { return m_own_names.emplace_front(name).c_str(); }
    /// What the code's glyph name stands for: 0 for nothing, `e_ligature` for several characters.
    char32_t GetNamedCharacter(uint8_t code);

    static constexpr char32_t e_ligature = 0xFF00;

    Font::StandardType1Font m_base14_type = Font::e_null;
    const GlyphNames* mp_named_encoding = nullptr;
    bool m_has_differences = false;
    std::array<double, e_code_count> m_widths;

private:
    void ReadBaseEncoding();
    void ReadDifferences();
    void InitUnicodeTable();

    std::forward_list<std::string> m_own_names;
    GlyphNames m_differences{};
    GlyphNames m_names{};
    std::atomic<bool> m_has_names = false;
    std::array<char32_t, e_code_count> m_characters{};
    std::atomic<bool> m_has_characters = false;
};

}  // namespace vnx::PDF::Fnt
