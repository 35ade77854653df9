#pragma once

#include "PDF/Font/Font.h"
#include "PDF/Font/Subst/FontSubst.h"

namespace vnx::PDF::Fnt {

/// One of the standard fonts that the library carries.
class StandardSubstitute final : public FontSubst {
public:
    explicit StandardSubstitute(Font::StandardType1Font type) : m_type(type) {}

    bool GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) override;
    uint32_t GetGlyphWidth(char32_t character) override;
    void InitDescriptor(SDF::Obj& descriptor) override;

private:
    Font::StandardType1Font m_type;
};

}  // namespace vnx::PDF::Fnt
