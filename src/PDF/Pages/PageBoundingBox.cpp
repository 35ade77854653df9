#include <optional>
#include <utility>
#include <vector>

#include "PDF/ElementReader.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/Render/PDFAGG/Text/GlyphOutlineCache.h"
#include "PDF/Text/TextOutline.h"

namespace vnx::PDF {

namespace {

using Area = std::optional<CommonRect>;

void Extend(Area& area, const CommonRect& box) {
    if (area)
        area->UnionWith(box);
    else
        area = box;
}

/// Adds up the boxes of what content paints, with each clip taken as its box.
class PaintedArea {
public:
    PaintedArea(IElementReader& reader, GlyphOutlineCache& glyphs) : m_reader(reader), m_glyphs(glyphs) {}

    CommonRect Get() const { return m_painted.value_or(CommonRect()); }

    /// Recurses into forms as deeply as the reader goes, which also ends forms that draw themselves.
    void AddContent(CommonRect clip) {
        std::vector<CommonRect> saved_clips;
        while (const Element* element = m_reader.Next()) {
            if (element->GetType() == Element::e_group_begin) {
                saved_clips.push_back(clip);
            } else if (element->GetType() == Element::e_group_end && !saved_clips.empty()) {
                clip = saved_clips.back();
                saved_clips.pop_back();
            } else if (element->GetType() == Element::e_text_end && m_text_clip) {
                clip = *std::exchange(m_text_clip, std::nullopt);
            } else if (element->IsOCVisible() && clip.Width() > 0 && clip.Height() > 0) {
                AddElement(*element, clip);
            }
        }
    }

private:
    void AddElement(const Element& element, CommonRect& clip) {
        const Element::Type type = element.GetType();
        CommonRect box;
        if (!(type == Element::e_text ? GetTextElementOutline(m_glyphs, element, box) : element.GetBBox(box))) {
            if (type != Element::e_shading && type != Element::e_form)
                return;
            box = clip;
        }
        const bool shows = box.IntersectRect(box.Normalized(), clip);

        if (shows && type == Element::e_form) {
            m_reader.FormBegin();
            AddContent(box);
            m_reader.End();
            return;
        }
        if (shows && ElementMarksPage(element))
            Extend(m_painted, box);
        if (IsClippingElement(element) && type == Element::e_path)
            clip = box;
        else if (IsClippingElement(element) && shows)
            Extend(m_text_clip, box);
    }

    IElementReader& m_reader;
    GlyphOutlineCache& m_glyphs;
    Area m_painted;
    Area m_text_clip;  // takes effect at the end of the text object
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
    std::optional<OCG::Context> layers;
    if (IMPL_VNX_PDFDocHasOC(*doc))
        layers.emplace(OCG::Config(IMPL_VNX_PDFDocGetOCGConfig(*doc)));

    PaintedArea area(reader, glyphs);
    reader.Begin(*this, layers ? &*layers : nullptr);
    area.AddContent(GetCropBox().Normalized());
    reader.End();
    return area.Get();
}

}  // namespace vnx::PDF
