#include <optional>

#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/TextOutline.h"
#include "PDF/ElementReader.h"
#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {

namespace {

/// Adds up the boxes of what content paints, with each clip taken as its box.
class PaintedArea : public ContentVisitor {
public:
    explicit PaintedArea(GlyphOutlineCache& glyphs) : m_glyphs(glyphs) {}

    CommonRect Get() const { return m_painted.value_or(CommonRect()); }

private:
    void Visit(ContentWalker& walker, Element& element) override {
        if (const auto box = ElementMarksPage(element) ? walker.GetVisibleBox(element) : std::nullopt)
            m_painted = UniteBoxes(m_painted.value_or(*box), *box);
    }
    void VisitForm(ContentWalker& walker, Element& form) override {
        if (walker.GetVisibleBox(form))
            walker.EnterForm();
    }
    bool GetBox(const Element& element, CommonRect& box) override {
        return element.GetType() == Element::e_text ? GetTextElementOutline(m_glyphs, element, box)
                                                    : element.GetBBox(box);
    }

    GlyphOutlineCache& m_glyphs;
    std::optional<CommonRect> m_painted;
};

}  // namespace

Rect Page::GetBoundingBox() const {
    ElementReader reader;
    GlyphOutlineCache glyphs;
    return GetBoundingBox(reader, glyphs);
}

Rect Page::GetBoundingBox(IPDFElementReader& reader, GlyphOutlineCache& glyphs) const {
    SDF::SDFDoc* doc = IsValid() ? mp_leaf_node->GetDoc() : nullptr;
    if (!doc)
        return {};
    const auto layers = OCG::MakeInitialContext(*doc);
    PaintedArea area(glyphs);
    reader.Begin(*this, layers.get());
    ContentWalker(reader, area).Walk(GetCropBox().Normalized());
    reader.End();
    return area.Get();
}

}  // namespace vnx::PDF
