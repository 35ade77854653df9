#include "FDF/XFDF/AppearancePicture.h"

#include <algorithm>
#include <cmath>

#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "PDF/Annot.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/FormXObj.h"
#include "SDF/Damage.h"

namespace vnx::FDF::xfdf {

using namespace PDF;

/// The box of the appearance becomes the page.
Page AppearancePictures::MakePage(SDF::Obj* appearance) {
    constexpr uint32_t e_max_objects = 1000;
    if (m_scratch.GetSDFDoc().XRefSize() > e_max_objects)  // or the pictures of all stamps would pile up in it
        m_scratch = PDFDoc();
    SDF::Obj* form = m_scratch.GetSDFDoc().ImportObj(appearance, /*deep_copy=*/true);
    form->PutName("Subtype", "Form");
    CommonRect box;
    FormXObj(form).GetBBox(box);
    box = box.Normalized().GetTransformedBBox(FormXObj(form).GetMatrix());

    Page page = m_scratch.PageCreate(Rect(0, 0, box.Width(), box.Height()));
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(page);
    Element* placed = builder.CreateForm(form);
    placed->GetGState()->SetTransform(1, 0, 0, 1, -box.x1, -box.y1);
    writer.WriteElement(placed);
    writer.End();
    return page;
}

std::vector<uint8_t> AppearancePictures::MakePNG(SDF::Obj* annot) {
    constexpr double e_dpi = 92, e_max_pixels = 16e6;
    Filters::MemoryFilter png;
    const bool is_drawn = SDF::SurviveDamage([&] {
        SDF::Obj* appearance = Annot(annot).GetAppearance();
        if (!appearance || !appearance->IsStream())
            return;
        const Page page = MakePage(appearance);
        const CommonRect size = page.GetMediaBox(), drawn = page.GetBoundingBox();
        if (drawn.Width() == 0 && drawn.Height() == 0)
            return;

        m_draw.SetDPI(std::min(e_dpi, 72 * std::sqrt(e_max_pixels / (size.Width() * size.Height()))));
        m_draw.SetPageTransparent(true);
        const PDFDraw::BitmapInfo bitmap = m_draw.GetBitmap(page, PDFDraw::e_rgba, /*demult=*/true);
        Filters::ExtBufInputFilter pixels(bitmap.pixels, bitmap.stride * bitmap.height);
        Filters::FilterReader reader(pixels);
        Filters::FilterWriter writer(png);
        Filters::PNG::PNGCompress(writer, reader, bitmap.height, bitmap.width, static_cast<int32_t>(bitmap.stride),
                                  Filters::PNG::e_rgb_alpha, 8, nullptr, bitmap.dpi);
    });
    const auto bytes = png.GetData();
    return is_drawn ? std::vector(bytes.begin(), bytes.end()) : std::vector<uint8_t>();
}

}  // namespace vnx::FDF::xfdf
