#pragma once

#include "PDF/Color/ColorSpace.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/GState.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {

/// A square page, all of one colour.
inline void AddColoredPage(PDFDoc& doc, double size, const ColorPt& color) {
    const Page page = doc.PageCreate(Rect(0, 0, size, size));
    doc.PagePushBack(page);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(page);
    Element* const area = builder.CreateRect(0, 0, size, size);
    area->SetPathFill(true);
    area->GetGState()->SetFillColorSpace(ColorSpace::CreateDeviceRGB());
    area->GetGState()->SetFillColor(color);
    writer.WriteElement(area);
    writer.End();
}

}  // namespace vnx::PDF
