#pragma once

#include "FontSupport/FontCommon.h"
#include "PDF/Font/OutlineFont.h"

namespace vnx::PDF::Fnt {

class TrueTypeFont final : public OutlineFont {
public:
    explicit TrueTypeFont(SDF::Obj& font_dict) : OutlineFont(font_dict, Font::e_TrueType) { InitWidths(); }

private:
    bool IsTrickyFont() const override { return FontSupport::IsTrickyFontName(GetName()); }
};

}  // namespace vnx::PDF::Fnt
