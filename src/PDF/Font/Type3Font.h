#pragma once

#include "PDF/Font/SimpleFont.h"

namespace vnx::PDF::Fnt {

/// A font whose glyphs are content streams. It hands them out; the content reader runs them.
class Type3Font final : public SimpleFont {
public:
    explicit Type3Font(SDF::Obj& font_dict);

    Font::Type GetType() const override { return Font::e_Type3; }
    SDF::Obj* GetType3GlyphStream(uint32_t char_code) override;
    Common::Matrix2D GetType3FontMatrix() const override;
    UnicodeText MapToUnicode(uint32_t char_code, std::span<char16_t> out, bool use_tounicode) override;
    bool IsEmbedded() const override { return true; }
    const char* GetEmbeddedFontName() const override { return GetName(); }

    // These throw: there is no font program.
    uint16_t GetUnitsPerEm() override;
    bool GetGlyphPath(uint32_t, PathData&, bool, bool, int*) override;
    SDF::Obj* GetEmbeddedFont() const override;
    int GetEmbeddedFontBufSize() const override;

private:
    /// The older of TeX's encodings have "fi" at 12, accents before 128, and nothing above.
    enum TeXKind { e_other, e_old, e_old_text };
    TeXKind GetTeXKind();
    /// What a bitmap font of TeX has in the place of the character, or 0.
    char16_t FindSign(char16_t character);

    const SDF::Obj& m_char_procs;
    std::array<SDF::Obj*, e_code_count> m_procedures{};
    std::atomic<bool> m_has_procedures = false;
    std::atomic<bool> m_has_tex_kind = false;
    TeXKind m_tex_kind = e_other;
};

}  // namespace vnx::PDF::Fnt
