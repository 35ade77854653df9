#include "PDF/Image/Export/ImageExport.h"

#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Common/Exception.h"
#include "Filters/DCTDecode.h"
#include "Filters/JPEGCompress.h"
#include "Filters/TIFFCompress.h"
#include "Filters/WriteFileSafely.h"
#include "Image/JPEGImage.h"
#include "PDF/Image/Export/ExportRaster.h"
#include "PDF/Image/Image.h"
#include "PDF/Utility/ObjReading.h"
#include "Platform/FileSystem.h"
#include "SDF/TempFile.h"

namespace vnx::PDF {
namespace {

using Common::TranslateExceptions;
using Filters::FilterReader;
using Filters::FilterWriter;

struct JpegOptions {
    double dpi = -1;
    bool progressive = false;
    int quality = -1;
};

bool IsGrayOrRGB(ColorFamily family) { return family == ColorFamily::e_gray || family == ColorFamily::e_rgb; }

bool HasPlainDecode(const Image& image) {
    const SDF::Obj* const decode = image.GetDecodeArray();
    for (size_t i = 0; decode && decode->IsArray() && i < decode->Size(); ++i)
        if (NumberAt(decode, i, i % 2) != i % 2)
            return false;
    return true;
}

/// What can't be read has no other colours either.
bool HasFileColors(const Image& image) {
    bool is_same = true;
    Common::SurviveDamage([&] {
        const auto decoder = image.GetImageData();
        if (auto* const jpeg = dynamic_cast<Filters::DCTDecode*>(decoder.get()))
            is_same = jpeg->HasFileColors();
    });
    return is_same;
}

/// False when the image is better encoded anew.
bool CopyJpegFile(const Image& image, FilterWriter& writer, double dpi) {
    if (!HasFileColors(image))
        return false;
    constexpr int64_t large_image = 1 << 21;
    constexpr uint8_t start_of_image[] = {0xFF, 0xD8};
    std::vector<uint8_t> file = Filters::ReadAll(*image.GetSDFObj()->GetDecodedStream(true));
    // Other readers don't search for the start, as our decoder does.
    const ptrdiff_t start = Common::Find(file, start_of_image);
    if (start < 0)
        return false;
    file.erase(file.begin(), file.begin() + start);
    if (dpi > 0) {
        if (int64_t{image.GetImageWidth()} * image.GetImageHeight() >= large_image && !Img::IsProgressiveJPEG(file))
            return false;
        Img::PatchJFIFDensity(file, dpi);
    }
    writer.WriteBuffer(file);
    writer.FlushAll();
    return true;
}

void EncodeJpeg(const Image& image, bool as_gray, FilterWriter& writer, const JpegOptions& options) {
    using namespace Filters::JPEG;
    const ExportRaster raster = as_gray ? ConvertRasterToGray(image) : ConvertRasterToRGB(image);
    FilterReader rows(*raster.source);
    writer.CleanUp();
    VNX_CHECK(writer.GetAttachedFilter(), "Output stream is corrupt");
    JPEGCompress(*writer.GetAttachedFilter(), rows, raster.height, raster.width, raster.GetStride(),
                 as_gray ? e_gray : e_rgb, options.quality, options.dpi, options.progressive);
}

/// For an image with JPEG or JPEG 2000 data.
void WriteJpeg(const Image& image, FilterWriter& writer, const JpegOptions& options) {
    const bool has_file = HasJpegFile(image);
    if (has_file && image.GetSDFObj()->FindObj("Filter")->IsName() && CopyJpegFile(image, writer, options.dpi))
        return;
    const ColorSpace color_space = ColorSpaceOf(image);
    const bool may_stay_gray =
        has_file || (image.GetCompressionType() == e_comp_jpx && color_space.GetType() != ColorSpace::e_icc);
    EncodeJpeg(image, may_stay_gray && FamilyOf(color_space) == ColorFamily::e_gray, writer, options);
}

Image::ExportFormat ChooseFormat(const Image& image) {
    const ImageCompression compression = image.GetCompressionType();
    if ((compression == e_comp_dct || compression == e_comp_jpx) && image.GetSDFObj()->FindObj("ColorSpace"))
        return Image::e_export_jpeg;
    if (CopyStoredPng(image.GetSDFObj(), nullptr))
        return Image::e_export_png;
    const ColorSpace::Type type = ResolvedType(ColorSpaceOf(image));
    const bool is_bilevel = type == ColorSpace::e_device_gray && image.GetBitsPerComponent() == 1;
    return is_bilevel || type == ColorSpace::e_device_cmyk ? Image::e_export_tiff : Image::e_export_png;
}

void EncodeTiff(const ImageBase& image, FilterWriter& writer, double dpi) {
    using namespace Filters::TIF;
    const ColorFamily family = FileFamilyOf(image);
    ExportRaster raster = family == ColorFamily::e_other ? ConvertRasterToRGB(image) : DescribeRaster(image);
    const bool is_unusual = raster.components > 1 && raster.bits_per_component < 8;  // few viewers show such colours
    if (family != ColorFamily::e_other)
        ApplyDecode(raster, image.GetDecodeArray(), is_unusual);
    if (raster.bits_per_component == 16)
        SwapBytes(raster);
    FilterReader rows(*raster.source);
    TIFFCompress(writer, rows, raster.height, raster.width, raster.GetStride(),
                 family == ColorFamily::e_gray   ? e_gray
                 : family == ColorFamily::e_cmyk ? e_cmyk
                                                 : e_rgb,
                 raster.bits_per_component, nullptr, dpi);
}

}  // namespace

bool HasJpegFile(const Image& image) {
    return image.GetCompressionType() == e_comp_dct && image.GetSDFObj()->FindObj("ColorSpace") &&
           IsGrayOrRGB(FileFamilyOf(image)) && HasPlainDecode(image);
}

void WriteTiff(const ImageBase& image, FilterWriter& writer, double dpi) {
    if (!writer.GetAttachedFilter())
        return;
    if (writer.GetAttachedFilter()->CanSeek())
        return EncodeTiff(image, writer, dpi);

    SDF::TempFile file;
    const auto output = file.GetOutputFilter();
    FilterWriter to_file(*output);
    EncodeTiff(image, to_file, dpi);
    const auto input = file.GetInputFilter();
    FilterReader from_file(*input);
    writer.WriteFilter(from_file);
    writer.FlushAll();
}

int Image::Export(FilterWriter* writer, double dpi, bool progressive) const {
    return TranslateExceptions([&] {
        const ExportFormat format = ChooseFormat(*this);
        if (!writer)
            return format;
        if (format == e_export_jpeg)
            WriteJpeg(*this, *writer, {dpi, progressive});
        else if (format == e_export_tiff)
            WriteTiff(*this, *writer, dpi);
        else if (!CopyStoredPng(mp_obj, writer))
            WritePng(*this, *writer, dpi);
        return format;
    });
}

int Image::Export(const UString& path) const {
    constexpr const char* extensions[] = {".png", ".tif", ".jpg"};
    const int format = Export(static_cast<FilterWriter*>(nullptr));
    const UString target = path + extensions[format];
    if (Platform::IsFolder(Common::ToPath(target)))
        return -1;
    Filters::WriteFileSafely(target, [&](FilterWriter& writer) { Export(&writer); });
    return format;
}

void Image::ExportAsPng(FilterWriter& writer, double dpi) const {
    TranslateExceptions([&] { WritePng(*this, writer, dpi); });
}

void Image::ExportAsPng(const UString& path) const {
    Filters::WriteFileSafely(path, [&](FilterWriter& writer) { ExportAsPng(writer); });
}

void Image::ExportAsTiff(FilterWriter& writer) const {
    TranslateExceptions([&] { WriteTiff(*this, writer); });
}

void Image::ExportAsTiff(const UString& path) const {
    Filters::WriteFileSafely(path, [&](FilterWriter& writer) { ExportAsTiff(writer); });
}

void Image::ExportAsJpeg(FilterWriter& writer, int quality) const {
    TranslateExceptions([&] {
        if (!HasJpegFile(*this) || !CopyJpegFile(*this, writer, -1))
            EncodeJpeg(*this, FileFamilyOf(*this) == ColorFamily::e_gray, writer, {.quality = quality});
    });
}

}  // namespace vnx::PDF
