#include <optional>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Convert/Convert.h"
#include "Convert/PageFiles.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDraw.h"
#include "PDF/Render/DrawnBox.h"
#include "Platform/Bitmap.h"
#include "Platform/MetafileCanvas.h"
#include "SDF/Damage.h"

namespace vnx::PDF {
namespace {

using Platform::Canvas;

/// For pages that a metafile can't hold as paths.
constexpr double e_bitmap_dpi = 150;

Platform::MetafileCanvas MakeEmptyPage(const CommonRect& area) {
    Platform::MetafileCanvas canvas(area.x2, area.y2);
    canvas.Fill(Canvas::Path::OfRect(area), {}, Canvas::e_winding, 0xFFFFFFFF);
    return canvas;
}

/// Empty when the page is more than paths and pictures.
std::vector<uint32_t> DrawPaths(const Page& page, const CommonRect& area, OCG::Context* layers) {
    Platform::MetafileCanvas canvas = MakeEmptyPage(area);
    PDFDraw draw;
    draw.SetOCGContext(layers);
    draw.SetRasterizerType(PDFRasterizer::e_GDIPlus);
    draw.SetPrintMode(true);
    draw.DrawInRect(page, canvas, area);
    return canvas.IsComplete() ? canvas.Finish() : std::vector<uint32_t>();
}

std::vector<uint32_t> DrawBitmap(const Page& page, const CommonRect& area, OCG::Context* layers) {
    // The resolution is fixed, so that a page which is too large for it is what is wrong.
    const double scale = e_bitmap_dpi / 72 / GetPointsPerUnit(page);
    VNX_CHECK(4 * scale * area.x2 * scale * area.y2 <= Common::Limits::e_max_page_bitmap_bytes,
              "The page is too large to be drawn as a bitmap");
    PDFDraw draw(e_bitmap_dpi);
    draw.SetOCGContext(layers);
    draw.SetPrintMode(true);
    const PDFDraw::BitmapInfo pixels = draw.GetBitmap(page, PDFDraw::e_bgr);
    const Platform::Bitmap bitmap(pixels.width, pixels.height, Platform::Bitmap::e_24bpp_rgb, pixels.stride,
                                  pixels.pixels);
    Platform::MetafileCanvas canvas(area.x2, area.y2);
    canvas.DrawBitmap(bitmap, Common::Matrix2D(area.x2, 0, 0, area.y2, 0, 0), true);
    return canvas.Finish();
}

}  // namespace

void Convert::ToEmf(const Page& in_page, const UString& in_filename) {
    VNX_CHECK(in_page.IsValid(), "There is no page to convert.");
    // as displayed; a page without a width still has one in its file
    const Page::Box box = GetDrawnBox(in_page, Page::e_crop);
    const double scale = GetPointsPerUnit(in_page);
    const CommonRect area(0, 0, std::max(scale * in_page.GetPageWidth(box), 0.0001),
                          std::max(scale * in_page.GetPageHeight(box), 0.0001));
    SDF::SDFDoc* const doc = in_page.GetSDFObj()->GetDoc();
    const auto layers = doc ? OCG::MakeInitialContext(*doc) : nullptr;
    std::vector<uint32_t> file;
    const auto draw = [&] {
        file = DrawPaths(in_page, area, layers.get());
        if (file.empty())
            file = DrawBitmap(in_page, area, layers.get());
    };
    // A page that can't be drawn is empty, so that the others have their files.
    const auto note = [&](const Common::Exception& error) {
        SDF::NoteDamage(*in_page.GetSDFObj(), {error.GetMessage(), in_page.GetIndex()});
    };
    if (!Common::SurviveDamage(draw, note))
        file = MakeEmptyPage(area).Finish();
    Filters::WriteFileSafely(in_filename,
                             [&](Filters::FilterWriter& out) { out.WriteBuffer(file.data(), 4 * file.size()); });
}

void Convert::ToEmf(PDFDoc& in_pdfdoc, const UString& in_filename) {
    const int count = in_pdfdoc.GetPageCount();
    VNX_CHECK(count > 0, "There is no page to convert.");
    if (count == 1)
        return ToEmf(in_pdfdoc.GetPage(1), in_filename);
    const convert_detail::PageFiles files(in_filename, count);
    for (int number = 1; number <= count; ++number)
        ToEmf(in_pdfdoc.GetPage(number), UString::FromUtf8(files.GetPath(number, ".emf")));
}

}  // namespace vnx::PDF
