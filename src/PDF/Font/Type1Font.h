#pragma once

#include "PDF/Font/OutlineFont.h"

namespace vnx::PDF::Fnt {

/// A Type 1 font, or an instance of a multiple-master font, which is read in the same way.
class Type1Font final : public OutlineFont {
public:
    explicit Type1Font(SDF::Obj& font_dict, Font::Type type = Font::e_Type1) : OutlineFont(font_dict, type) {
        InitWidths();
    }

    bool IsCFF() const override { return GetProgramSubtype() == "Type1C" || GetProgramSubtype() == "CIDFontType0C"; }

    std::optional<uint32_t> GetGlyphIndex(uint32_t char_code) override {
        VNX_CHECK(char_code < e_code_count || !LoadFace(), "Invalid charcode");
        return OutlineFont::GetGlyphIndex(char_code);
    }
};

}  // namespace vnx::PDF::Fnt
