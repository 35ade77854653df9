#include "PDF/Annots/TextMarkup.h"
#include "PDF/Element.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Highlights.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/TextQuad.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

namespace {

SDF::Obj* CreateAppearance(SDF::SDFDoc& doc, const Rect& box, const ColorPt& color) {
    constexpr double e_overhang = 2;
    ElementBuilder builder;
    Element* const rect = builder.CreateRect(box.x1 - e_overhang, box.y1, box.Width() + 2 * e_overhang, box.Height());
    rect->SetPathFill(true);
    rect->SetPathStroke(false);
    GState& state = *rect->GetGState();
    state.SetFillColorSpace(ColorSpace::CreateDeviceRGB());
    state.SetFillColor(color);
    state.SetBlendMode(GState::e_bl_multiply);

    ElementWriter writer;
    writer.Begin(doc);
    writer.WriteElement(rect);
    return Annot::AddDefaultApp(writer.End(), box);
}

Annot CreateHighlight(SDF::SDFDoc& doc, const Rect& box) {
    const ColorPt cyan(0, 1, 1);
    Annots::Highlight highlight(Annot::Create(doc, Annot::e_Highlight, box).GetSDFObj());
    highlight.SetQuadPoint(0, QuadPoint(box));
    highlight.SetQuadPoint(1, QuadPoint(box));  // such files have always had it twice
    highlight.SetColor(cyan);
    highlight.SetAppearance(CreateAppearance(doc, box, cyan));
    return highlight;
}

}  // namespace

UString PDFDoc::AddHighlights(const UString& hilite) {
    Highlights highlights;
    highlights.Load(hilite);
    for (const Highlights::Run& run : highlights.GetRuns(*this))
        GetPage(run.page_num).AnnotPushBack(CreateHighlight(GetSDFDoc(), GetQuadBBox(run.quad)).GetSDFObj());
    return {};
}

}  // namespace vnx::PDF
