#pragma once

#include "PDF/Font/Font.h"
#include "PDF/Font/Subst/FontSubst.h"

namespace vnx::PDF::Fnt {

/// One of the standard fonts that the library carries.
class StandardSubstitute final : public FontSubst {
public:
    /// The font that a document means goes by the names of its glyphs. Those of another font may say anything, so there
    /// the character counts.
    StandardSubstitute(Font::StandardType1Font type, bool goes_by_names)
        : m_type(type), m_goes_by_names(goes_by_names) {}

    bool GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) override;
    uint32_t GetGlyphWidth(char32_t character) override;
    void InitDescriptor(SDF::Obj& descriptor) override;

private:
    Font::StandardType1Font m_type;
    bool m_goes_by_names;
};

}  // namespace vnx::PDF::Fnt
