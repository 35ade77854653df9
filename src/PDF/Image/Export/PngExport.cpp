#include "Filters/PNGCompress.h"
#include "PDF/Image/Export/ExportRaster.h"
#include "PDF/Image/Export/ImageExport.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

using Filters::FilterWriter;

void WriteStencil(const ImageBase& image, FilterWriter& writer, double dpi, const PngMaskOptions& options) {
    ExportRaster raster = DescribeRaster(image);
    if (const std::vector<uint8_t> levels = MakeGrayLevels(1, image.GetDecodeArray()); levels[0] > levels[1])
        ApplyDecode(raster, image.GetDecodeArray(), false);
    Palette palette(6);
    uint8_t opacities[2];
    Filters::PNG::MakeMaskPalette(opacities, palette.data(), options.mask_color, options.alpha_only,
                                  options.luminance_alpha);
    EncodePng(raster, palette, writer, dpi, opacities);
}

/// `components`: 2 for gray with alpha, 4 for RGBA.
void WriteAsAlpha(const ImageBase& image, FilterWriter& writer, double dpi, int components) {
    ExportRaster raster = ConvertRasterToRGB(image);
    LuminanceToAlpha(raster, components);
    EncodePng(raster, {}, writer, dpi);
}

/// Keeps the indices of an Indexed image; any other gets a palette if it has few enough colours.
Palette SetPalette(const ImageBase& image, ExportRaster& raster) {
    const ColorSpace color_space = ColorSpaceOf(image);
    const int bits = image.GetBitsPerComponent();
    if (color_space.GetType() == ColorSpace::e_indexed && (bits == 1 || bits == 4 || bits == 8)) {
        raster = DescribeRaster(image);
        return MakeIndexedPalette(color_space, bits, image.GetDecodeArray());
    }
    raster = ConvertRasterToRGB(image);
    return ReduceToPalette(raster);
}

void WriteConverted(const ImageBase& image, FilterWriter& writer, double dpi) {
    ExportRaster raster{};
    const Palette palette = SetPalette(image, raster);
    EncodePng(raster, palette, writer, dpi);
}

ExportRaster DecodedRaster(const ImageBase& image) {
    ExportRaster raster = DescribeRaster(image);
    ApplyDecode(raster, image.GetDecodeArray(), false);
    return raster;
}

}  // namespace

bool CopyStoredPng(const SDF::Obj* image, FilterWriter* writer) {
    if (!image || !image->IsStream() || image->FindName("Filter") != "PNGCompress")
        return false;
    if (writer) {
        const auto file = image->GetRawStream(true);
        Filters::FilterReader reader(*file);
        writer->WriteFilter(reader);
        writer->FlushAll();
    }
    return true;
}

void WritePng(const ImageBase& image, FilterWriter& writer, double dpi, bool mask_as_palette,
              const PngMaskOptions& options) {
    if (mask_as_palette && image.IsImageMask())
        return WriteStencil(image, writer, dpi, options);
    if (options.alpha_only || options.luminance_alpha)
        return WriteAsAlpha(image, writer, dpi, 2);

    const ColorFamily family = FileFamilyOf(image);
    if (family != ColorFamily::e_gray && (family != ColorFamily::e_rgb || image.GetBitsPerComponent() < 8))
        return WriteConverted(image, writer, dpi);
    ExportRaster raster = DecodedRaster(image);
    EncodePng(raster, {}, writer, dpi);
}

void ExportImageAsPng(const ImageBase& image, FilterWriter& writer, double dpi, const PngMaskOptions& options,
                      bool apply_masks) {
    if (CopyStoredPng(image.GetImageXObject(), &writer))
        return;
    if (image.IsImageMask())
        return WriteStencil(image, writer, dpi, options);
    if (apply_masks && !options.luminance_alpha && (image.GetMask() || image.GetSoftMask())) {
        ExportRaster raster = MaskToAlpha(image, options.keeps_sharp_mask);
        return EncodePng(raster, {}, writer, dpi);
    }
    if (options.alpha_only || options.luminance_alpha)
        return WriteAsAlpha(image, writer, dpi, 4);

    const ColorFamily family = FileFamilyOf(image);
    const int bits = image.GetBitsPerComponent();
    const bool is_plain_gray = family == ColorFamily::e_gray && (bits == 1 || bits == 4 || bits == 8);
    if (!is_plain_gray && (family != ColorFamily::e_rgb || bits != 8))
        return WriteConverted(image, writer, dpi);

    ExportRaster raster = DecodedRaster(image);
    Palette palette;
    if (is_plain_gray)
        for (const uint8_t level : MakeGrayLevels(raster.bits_per_component, nullptr))
            palette.insert(palette.end(), 3, level);
    EncodePng(raster, palette, writer, dpi);
}

}  // namespace vnx::PDF
