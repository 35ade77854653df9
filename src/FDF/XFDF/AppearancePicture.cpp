#include "FDF/XFDF/AppearancePicture.h"

#include <algorithm>
#include <cmath>

#include "Common/Exception.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "PDF/Annot.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "SDF/Damage.h"

namespace vnx::FDF::xfdf {

using namespace PDF;

Page AppearancePictures::MakePage(SDF::Obj* appearance, const Rect& box) {
    constexpr uint32_t e_max_objects = 1000;
    if (m_scratch.GetSDFDoc().XRefSize() > e_max_objects)  // or the pictures of all stamps would pile up in it
        m_scratch = PDFDoc();
    SDF::Obj* form = m_scratch.GetSDFDoc().ImportObj(appearance, /*deep_copy=*/true);
    form->PutName("Subtype", "Form");
    const auto fit = Annots::FitAppearance(*form, box);
    VNX_CHECK(fit, "The appearance has no area");

    Page page = m_scratch.PageCreate(box);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(page);
    Element* placed = builder.CreateForm(form);
    placed->GetGState()->SetTransform(fit->placement);
    writer.WriteElement(placed);
    writer.End();
    return page;
}

std::vector<uint8_t> AppearancePictures::MakePNG(SDF::Obj* annot) {
    constexpr double e_dpi = 92, e_max_pixels = 16e6;
    Filters::MemoryFilter png;
    const bool is_drawn = SDF::SurviveDamage([&] {
        SDF::Obj* appearance = Annots::FindAppearanceStream(Annot(annot));
        if (!appearance)
            return;
        // The size is that of the annotation: a mere picture has an appearance in the unit square. A point for each
        // pixel keeps a picture as it is, however often it travels.
        const CommonRect rect = Annot(annot).GetRect();
        const double scale = std::min(e_dpi / 72, std::sqrt(e_max_pixels / (rect.Width() * rect.Height())));
        const Rect box(0, 0, std::round(scale * rect.Width()), std::round(scale * rect.Height()));
        if (box.Width() == 0 || box.Height() == 0)
            return;
        const Page page = MakePage(appearance, box);
        const CommonRect drawn = page.GetBoundingBox();
        if (drawn.Width() == 0 && drawn.Height() == 0)
            return;

        m_draw.SetDPI(72);
        m_draw.SetPageTransparent(true);
        const PDFDraw::BitmapInfo bitmap = m_draw.GetBitmap(page, PDFDraw::e_rgba, /*demult=*/true);
        Filters::ExtBufInputFilter pixels(bitmap.pixels, bitmap.stride * bitmap.height);
        Filters::FilterReader reader(pixels);
        Filters::FilterWriter writer(png);
        Filters::PNG::PNGCompress(writer, reader, bitmap.height, bitmap.width, static_cast<int32_t>(bitmap.stride),
                                  Filters::PNG::e_rgb_alpha, 8, nullptr, 72 * scale);
    });
    const auto bytes = png.GetData();
    return is_drawn ? std::vector(bytes.begin(), bytes.end()) : std::vector<uint8_t>();
}

}  // namespace vnx::FDF::xfdf
