/*
 * Finds the extent of a Type 3 glyph by walking through its procedure and uniting the boxes of
 * what that paints. Text within the procedure is measured by way of the glyph cache, which may
 * need the box of yet another procedure. The list of open glyphs is handed along that path, so
 * that procedures which show each other come to an end.
 */
#include "PDF/Text/Type3GlyphBox.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {
namespace {

// Wide enough that the walk doesn't cut off ordinary glyphs: ten million units to each side of the
// origin.
constexpr CommonRect e_no_clip(-1e7, -1e7, 1e7, 1e7);
/// Forms that draw each other over and over end here; real glyphs have a few elements.
constexpr int e_max_elements = 100'000;

class GlyphMeasurer : public ContentVisitor {
public:
    GlyphMeasurer(GlyphBoxCache& cache, GlyphBoxCache::OpenGlyphs& open) : m_cache(cache), m_open(open) {}

    // Names in the procedure are looked up in the font's own resources. The walk fills `m_result`
    // through `Visit`, so a measurer serves for one procedure: a second call would add to the
    // first box.
    std::optional<CommonRect> Measure(const SDF::Obj& font_dict, SDF::Obj& procedure) {
        ElementReaderImpl reader;
        reader.Begin(&procedure, font_dict.FindDict("Resources"));
        ContentWalker(reader, *this, nullptr, e_max_elements).Walk(e_no_clip);
        return m_result;
    }

private:
    void Visit(ContentWalker& walker, Element& element) override {
        // The first box is united with itself, not with an empty one, which would draw the origin
        // into every result.
        if (const auto box = ElementMarksPage(element) ? walker.GetVisibleBox(element) : std::nullopt)
            m_result = UniteBoxes(m_result.value_or(*box), *box);
    }
    bool GetBox(const Element& element, CommonRect& box) override {
        return element.GetType() == Element::e_text ? GetTextBox(element, box) : element.GetBBox(box);
    }

    /// With the origin of the glyph that is being measured.
    bool GetTextBox(const Element& text, CommonRect& box) {
        // Starting from the zero box is what brings in the origin: a cell from (100, 50) to (600,
        // 700) makes the box reach from (0, 0) to (600, 700).
        box = {};
        bool has_ink = false;
        for (const CharData& c : text.GetChars()) {
            CommonRect cell;
            // Passing the open glyphs on is what lets a nested procedure notice that it is already
            // being measured. A character without a box is left out, and the others still count.
            if (!m_cache.GetGlyphCellBox(text.GetGState()->GetFont(), c.char_code, cell, &m_open))
                continue;
            // Built afresh for each character, since `Translate` changes it and the offsets must
            // not add up.
            Common::Matrix2D placed = GetGlyphMatrix(text);
            placed.Translate(c.x, c.y);
            box = UniteBoxes(box, TransformRectBBox(text.GetCTM() * text.GetTextMatrix() * placed, cell));
            has_ink = true;
        }
        // With no character measured, the box holds the origin alone, which must not pass for
        // something painted.
        return has_ink;
    }

    GlyphBoxCache& m_cache;
    GlyphBoxCache::OpenGlyphs& m_open;
    std::optional<CommonRect> m_result;
};

}  // namespace

std::optional<CommonRect> GetType3GlyphBox(GlyphBoxCache& cache, const SDF::Obj& font_dict, SDF::Obj& procedure,
                                           GlyphBoxCache::OpenGlyphs& open) {
    const SDF::Obj* identity = SDF::Identity(&procedure);
    // A procedure that shows its own glyph, directly or through others, would otherwise call
    // itself without end. The depth limit also stops long chains of different procedures.
    if (open.size() >= Common::Limits::e_max_resource_nesting || std::ranges::find(open, identity) != open.end())
        return {};
    open.push_back(identity);
    // Runs after the measuring, and also when that throws, so the caller gets its list back as it
    // was.
    const Common::ScopeExit close([&] { open.pop_back(); });
    return GlyphMeasurer(cache, open).Measure(font_dict, procedure);
}

}  // namespace vnx::PDF
