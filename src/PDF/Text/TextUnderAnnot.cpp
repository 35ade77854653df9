// TextExtractor::GetTextUnderAnnot.

#include <algorithm>

#include "Common/Unicode.h"
#include "PDF/Annots/TextMarkup.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Text/TextExtractorImpl.h"
#include "PDF/TextExtractor.h"

namespace vnx::PDF {
namespace {

// The annotation's area, led into the coordinates of the extracted text: one box around its
// rectangle, and for markup one box for each quad. The rectangle discards whole lines and words
// early; for markup the quads then decide glyph by glyph.
class CoveredArea {
public:
    /// `mirror` leads from the annotation to the text.
    CoveredArea(const Annot& annot, const Common::Matrix2D& mirror)
        : m_rect(TransformRectBBox(mirror, annot.GetRect().Normalized())) {
        m_is_markup = annot.GetType() >= Annot::e_Highlight && annot.GetType() <= Annot::e_StrikeOut;
        const Annots::TextMarkup markup(annot.GetSDFObj());
        // For other types the count is 0, so no quads are read. A markup without quads covers no
        // glyph, as `any_of` over an empty list is false.
        for (int i = 0, count = m_is_markup ? markup.GetQuadPointCount() : 0; i < count; ++i)
            m_marks.push_back(GetQuadBBox(markup.GetQuadPoint(i).Mapped(mirror)));
    }

    bool Overlaps(const TextQuad& quad) const { return BoxesOverlap(GetQuadBBox(quad), m_rect); }

    /// Marks over text touch the neighbouring glyphs too, so there the middle counts.
    bool CoversGlyph(const TextQuad& quad) const {
        if (!m_is_markup)
            return Overlaps(quad);
        const auto [x, y] = GetQuadCenter(quad);
        // A box of one unit with the glyph's centre as its lower left corner: a centre at (100,
        // 200) gives 100 to 101 by 200 to 201.
        const CommonRect middle(x, y, x + 1, y + 1);
        return std::ranges::any_of(m_marks, [&](const CommonRect& mark) { return BoxesOverlap(mark, middle); });
    }

private:
    CommonRect m_rect;
    bool m_is_markup;
    std::vector<CommonRect> m_marks;
};

void AppendCovered(const TextExtractorImpl& store, const TextLineRecord& line, const TextWordRecord& word,
                   const CoveredArea& area, std::u16string& text) {
    const int end_glyph = word.first_glyph + word.glyph_count;
    for (int glyph = word.first_glyph; glyph < end_glyph; ++glyph) {
        if (!area.CoversGlyph(store.GetGlyphsQuad(line, glyph, 1)))
            continue;
        // A glyph owns the characters up to the next glyph's first one, and the last glyph those
        // up to the word's end. When an expanded ligature starts at 5 and its neighbour at 7, both
        // 5 and 6 belong to it.
        const int end = glyph + 1 < end_glyph ? store.GetGlyphCharIndex(glyph + 1) : word.first_char + word.char_count;
        for (int i = store.GetGlyphCharIndex(glyph); i < end; ++i)
            text += Uni::DecomposeLigature(store.GetText()[i]);
    }
}

}  // namespace

UString TextExtractor::GetTextUnderAnnot(const Annot& annot) const {
    // The mirror undoes itself, so the matrix that maps text to the page also leads the annotation
    // to the text. Before the first `Begin` there is no store, and the result is empty.
    const CoveredArea area(annot, GetMirror());
    std::u16string text;
    for (const TextLineRecord& line : mp_store ? mp_store->GetLines() : std::span<const TextLineRecord>()) {
        if (!area.Overlaps(line.quad))
            continue;
        for (const TextWordRecord& word : mp_store->GetWords(line)) {
            if (!area.Overlaps(mp_store->GetGlyphsQuad(line, word.first_glyph, word.glyph_count)))
                continue;
            AppendCovered(*mp_store, line, word, area, text);
            // Until a first glyph is covered nothing is added, so the text doesn't open with a
            // blank.
            if (!text.empty())
                text += ' ';
        }
    }
    return text;
}

}  // namespace vnx::PDF
