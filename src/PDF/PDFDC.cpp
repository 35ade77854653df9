#include "PDF/PDFDC.h"

#include "Common/Exception.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Pages/PageImporter.h"
#include "PDF/PicturePlacement.h"
#include "PDF/PostScript.h"

namespace vnx::PDF {

struct PDFDC::Drawing {
    static constexpr const char* e_file_name = "drawing.ps";

    Page page;
    Rect rect;
    bool keep_aspect;
    SDF::PrivateFolder folder{};
};

PDFDC::PDFDC() = default;
PDFDC::~PDFDC() = default;

UString PDFDC::Begin(const Page& page, const Rect& rect, bool keep_aspect) {
    VNX_CHECK(page.IsValid(), "Must provide a Page created with PDFDoc to store converted data.");
    VNX_CHECK(!mp_drawing, "Attempt made to call Begin() twice without calling End().");
    VNX_CHECK(rect.Width() > 0 && rect.Height() > 0, "The rectangle for the drawing is empty");
    mp_drawing.reset(new Drawing{page, rect.Normalized(), keep_aspect});
    return UString::FromUtf8(mp_drawing->folder / Drawing::e_file_name);
}

void PDFDC::End() {
    const std::unique_ptr<Drawing> drawing = std::move(mp_drawing);
    VNX_CHECK(drawing, "Attempt made to call End() without calling Begin().");
    const std::unique_ptr<PDFDoc> converted = ConvertPostScript(drawing->folder, Drawing::e_file_name);
    const Page source = converted->GetPage(1);
    const Rect drawn = source.GetBoundingBox().Normalized(), visible = source.GetCropBox(), &rect = drawing->rect;
    if (drawn.Width() == 0 || drawn.Height() == 0)
        return;

    SDF::SDFDoc& target = *drawing->page.GetSDFObj()->GetDoc();
    const Page copy = IMPL_VNX_PDFDocImportPages(target, {source}, ImportMode::e_for_drawing).front();
    const PicturePlacement place =
        PlacePicture(drawn.Width(), drawn.Height(), 1, rect.Width(), rect.Height(), m_dpi, drawing->keep_aspect);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(drawing->page);
    writer.BeginGroup();
    Element* clip = builder.CreateRect(rect.x1, rect.y1, rect.Width(), rect.Height());
    clip->SetPathClip(true);
    writer.WriteElement(clip);
    Element* form = builder.CreateForm(copy);  // which begins at the corner of what can be seen
    form->GetGState()->Concat(place.scale_x, 0, 0, place.scale_y,
                              rect.x1 + place.offset_x - (drawn.x1 - visible.x1) * place.scale_x,
                              rect.y1 + place.offset_y - (drawn.y1 - visible.y1) * place.scale_y);
    writer.WriteElement(form);
    writer.EndGroup();
    writer.End();
}

}  // namespace vnx::PDF
