// The member of PDFDoc that gives the pages their thumbnails.

#include <algorithm>

#include "Filters/FlateEncode.h"
#include "PDF/Image/Import/ImportedColorSpace.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDoc.h"
#include "PDF/Render/PaletteImage.h"

namespace vnx::PDF {
namespace {

SDF::Obj* CreateThumb(SDF::SDFDoc& doc, const PDFDraw::BitmapInfo& bitmap) {
    const PaletteImage picture = QuantizeByMedianCut(bitmap);
    const ColorSpace space = CreatePaletteCS(doc, std::span(picture.palette).first(3 * picture.color_count), 3);

    SDF::Obj* image = doc.CreateIndirectStream(picture.indices, std::make_unique<Filters::FlateEncode>(nullptr));
    image->PutName("Type", "XObject");
    image->PutName("Subtype", "Image");
    image->PutNumber("Width", bitmap.width);
    image->PutNumber("Height", bitmap.height);
    image->PutNumber("BitsPerComponent", 8);
    image->Put("ColorSpace", SDF::Identity(space.GetSDFObj()));
    return image;
}

}  // namespace

void PDFDoc::GenerateThumbs(unsigned size) {
    PDFDraw draw;
    draw.SetImageSmoothing(false, false);
    draw.SetCaching(false);
    draw.SetOverprint(PDFDraw::e_op_off);
    const auto layers = OCG::MakeInitialContext(GetSDFDoc());
    draw.SetOCGContext(layers.get());

    for (int number = 1, count = GetPageCount(); number <= count; ++number) {
        const Page page = GetPage(number);
        const double longer_side = std::max(page.GetPageWidth(), page.GetPageHeight());
        const auto pixels = [&](double side) { return std::max(CountWholePixels(size * side / longer_side), 1); };
        draw.SetImageSize(pixels(page.GetPageWidth()), pixels(page.GetPageHeight()));
        page.GetSDFObj()->Put("Thumb", CreateThumb(GetSDFDoc(), draw.GetBitmap(page)));
    }
}

}  // namespace vnx::PDF
