#include "PDF/Content/TextOutline.h"

#include "PDF/Element.h"
#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/PathBounds.h"

namespace vnx::PDF {

bool GetTextElementOutline(GlyphOutlineCache& glyphs, const Element& text, CommonRect& box) {
    const GState& state = *text.GetGState();
    const Font& font = state.GetFont();
    if (font.GetType() == Font::e_Type3)
        return text.GetBBox(box);

    const Common::Matrix2D from_text_space = text.GetCTM() * text.GetTextMatrix();
    const double scale = state.GetFontSize() / font.GetUnitsPerEm();
    bool has_ink = false;
    for (const CharData& character : text.GetChars()) {
        const CachedGlyphOutline& glyph = glyphs.GetGlyph(font, character.char_code);
        if (glyph.path.operators.empty())
            continue;
        const Common::Matrix2D placed(scale * state.GetHorizontalScale() / 100, 0, 0, -scale, character.x, character.y);
        const CommonRect ink = TransformRectBBox(from_text_space * placed, glyph.box);
        if (!has_ink)
            box = ink;
        box.UnionWith(ink);
        has_ink = true;
    }
    return has_ink;
}

}  // namespace vnx::PDF
