#include "PDF/Writer/RedactionOverlayText.h"

#include <algorithm>

#include "PDF/Content/TextOutline.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/Font/TextCodes.h"

namespace vnx::PDF {

namespace {

constexpr double e_margin = 2;

CommonRect GetBox(const Element& run) {
    CommonRect box;
    run.GetBBox(box);
    return box;
}

Element* CreateRun(ElementBuilder& builder, const UString& text, const Font& font, double size) {
    builder.CreateTextBegin(font, size);
    return builder.CreateTextRun(EncodeLine(font, text.View()));
}

/// Halves the range of sizes until it is narrow; the run keeps the size that was tried last.
Element* CreateFittedRun(ElementBuilder& builder, const UString& text, const Font& font, const CommonRect& area,
                         const OverlayTextAppearance& appearance) {
    constexpr double precision = 0.1;
    constexpr int max_steps = 1000;
    double least = std::min(appearance.MinFontSize, appearance.MaxFontSize);
    double most = std::max(appearance.MinFontSize, appearance.MaxFontSize);
    Element* run = CreateRun(builder, text, font, most);
    for (int step = 0; most - least > precision && step < max_steps; ++step) {
        const double size = (least + most) / 2;
        run = CreateRun(builder, text, font, size);
        const CommonRect box = GetBox(*run);
        const bool fits = box.Width() < area.Width() - 2 * e_margin && box.Height() < area.Height() - 2 * e_margin;
        (fits ? least : most) = size;
    }
    return run;
}

double GetLeft(const Element& run, const CommonRect& area, int alignment) {
    const double room = area.Width() - GetBox(run).Width() - e_margin;
    return area.x1 + (alignment < 0 ? e_margin : alignment > 0 ? room : room / 2);
}

double GetBaseline(const Element& run, const CommonRect& area, int alignment) {
    if (alignment != 0)
        return alignment > 0 ? area.y2 - GetBox(run).y2 - e_margin : area.y1 - GetBox(run).y1 + e_margin;
    GlyphOutlineCache glyphs;
    CommonRect ink;
    GetTextElementOutline(glyphs, run, ink);
    ink.ExtendToPoint(0, 0);
    return area.y1 + (area.Height() - ink.Height()) / 2;
}

void SetFill(Element* element, const ColorPt& rgb) {
    element->GetGState()->SetFillColorSpace(ColorSpace::CreateDeviceRGB());
    element->GetGState()->SetFillColor(rgb);
}

}  // namespace

Rect WriteRedactionOverlayText(const Rect& area, ElementWriter& writer, const UString& text, const Font& font,
                               const OverlayTextAppearance& appearance, int vert_alignment, bool white_backing) {
    const CommonRect frame = area.Normalized();
    ElementBuilder text_builder, builder;
    Element* run = CreateFittedRun(text_builder, text, font, frame, appearance);
    run->SetTextMatrix(1, 0, 0, 1, GetLeft(*run, frame, appearance.HorizTextAlignment),
                       GetBaseline(*run, frame, vert_alignment));
    SetFill(run, appearance.TextColor);
    const CommonRect box = GetBox(*run);

    if (white_backing) {
        Element* backing = builder.CreateRect(box.x1, box.y1, box.Width(), box.Height());
        backing->SetPathFill(true);
        SetFill(backing, ColorPt(1, 1, 1));
        writer.WriteElement(backing);
    }
    writer.WriteElement(builder.CreateTextBegin());
    writer.WriteElement(run);
    writer.WriteElement(builder.CreateTextEnd());
    return box;
}

}  // namespace vnx::PDF
