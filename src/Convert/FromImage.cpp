#include <algorithm>
#include <cmath>

#include "Common/Ascii.h"
#include "Convert/Convert.h"
#include "Convert/InputFile.h"
#include "Filters/FilterReader.h"
#include "Image/JPEGImage.h"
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

/// Pages are turned, since the pixels of a photo are kept as they are.
Page::Rotate GetRotation(const Image& image) {
    if (image.GetCompressionType() != e_comp_dct)
        return Page::e_0;
    return static_cast<Page::Rotate>(Img::GetQuarterTurns(Filters::ReadAll(*image.GetSDFObj()->GetRawStream(true))));
}

void AppendPage(PDFDoc& doc, const Image& image, double aspect) {
    const Page::Rotate rotation = GetRotation(image);
    const bool is_sideways = rotation == Page::e_90 || rotation == Page::e_270;
    const Rect shown = FitLetter(is_sideways ? 1 / aspect : aspect);
    const Rect box = is_sideways ? Rect(0, 0, shown.y2, shown.x2) : shown;
    Page page = doc.PageCreate(box);
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(page);
    writer.WritePlacedElement(builder.CreateImage(image, 0, 0, box.x2, box.y2));
    writer.End();
    page.SetRotation(rotation);  // only now: the writer would undo it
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
