#include <algorithm>
#include <cmath>

#include "Common/Ascii.h"
#include "Convert/Convert.h"
#include "Convert/InputFile.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Image/Image.h"

namespace vnx::PDF {
namespace {

/// What the page of an image goes by: its width over its height.
double GetPixelAspect(const Image& image) { return double(image.GetImageWidth()) / image.GetImageHeight(); }

/// The same for pixels that need not be square.
double GetPrintedAspect(const Image& image) {
    const auto to_points = [](double pixels, double resolution) {
        return std::max(std::trunc(pixels * 72 / (resolution > 0 ? resolution : 72)), 1.0);
    };
    return to_points(image.GetImageWidth(), image.GetHRes()) / to_points(image.GetImageHeight(), image.GetVRes());
}

Rect FitLetter(double aspect) {
    const auto whole = [](double length) { return std::max(std::trunc(length), 1.0); };
    return aspect > 1 ? Rect(0, 0, 612, whole(612 / aspect)) : Rect(0, 0, whole(792 * aspect), 792);
}

/// Where the unit square of an image goes, so that it stands upright.
Common::Matrix2D GetTurn(int orientation) {
    static const Common::Matrix2D turns[] = {
        {1,  0,  0,  1,  0, 0},
        {-1, 0,  0,  1,  1, 0},
        {-1, 0,  0,  -1, 1, 1},
        {1,  0,  0,  -1, 0, 1},
        {0,  -1, -1, 0,  1, 1},
        {0,  -1, 1,  0,  0, 1},
        {0,  1,  1,  0,  0, 0},
        {0,  1,  -1, 0,  1, 0}
    };
    return turns[std::clamp(orientation, 1, 8) - 1];
}

/// `aspect` is that of the image as it is stored.
void AppendPage(PDFDoc& doc, const Image& image, double aspect) {
    const SDF::Obj* orientation = image.GetSDFObj()->FindObj("Orientation");
    const Common::Matrix2D turn = GetTurn(orientation ? static_cast<int>(orientation->GetNumber()) : 1);
    const Rect box = FitLetter(turn.m_a == 0 ? 1 / aspect : aspect);
    const Page page = doc.PageCreate(box);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(page);
    writer.WritePlacedElement(builder.CreateImage(image, Common::Matrix2D(box.x2, 0, 0, box.y2, 0, 0) * turn));
    writer.End();
    doc.PagePushBack(page);
}

}  // namespace

void Convert::FromImage(PDFDoc& in_pdfdoc, const UString& in_filename) {
    const std::string extension = Ascii::ToLowerCase(convert_detail::GetExtension(in_filename));
    if (extension == ".tif" || extension == ".tiff") {
        const std::vector<Image> images = Image::CreateImagesFromMultipageTIFF(in_pdfdoc.GetSDFDoc(), in_filename);
        for (const Image& image : images)
            AppendPage(in_pdfdoc, image, GetPrintedAspect(image));
        if (!images.empty())
            return;  // else some other image has that name
    }
    const Image image = Image::Create(in_pdfdoc.GetSDFDoc(), in_filename);
    AppendPage(in_pdfdoc, image, GetPixelAspect(image));
}

}  // namespace vnx::PDF
