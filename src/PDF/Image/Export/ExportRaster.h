#pragma once

#include <memory>
#include <span>

#include "Filters/FilterWriter.h"
#include "PDF/Image/ColorFamily.h"
#include "PDF/Image/Palette.h"

namespace vnx::PDF {

/// The rows of an image on their way into a file. Each function below reshapes them, most while they flow.
struct ExportRaster {
    int32_t GetStride() const;

    int bits_per_component;
    int components;
    int width;
    int height;
    std::unique_ptr<Filters::Filter> source;
};

/// The samples as the image has them.
ExportRaster DescribeRaster(const ImageBase& image);
/// The image as 8-bit gray or RGB, with its Decode array applied.
ExportRaster ConvertRasterToGray(const ImageBase& image);
ExportRaster ConvertRasterToRGB(const ImageBase& image);
/// The image as 8-bit RGBA, with its soft mask, stencil or colour key as the alpha. With `keeps_sharp_mask`, it becomes
/// as large as a larger mask.
ExportRaster MaskToAlpha(const ImageBase& image, bool keeps_sharp_mask = false);

/// `decode` may be null. The samples become bytes if `normalize` says so, or if the array does more than invert.
void ApplyDecode(ExportRaster& raster, SDF::Obj* decode, bool normalize);

/// From 8-bit gray or RGB to black pixels with the luminance as their alpha: 2 components, or 4.
void LuminanceToAlpha(ExportRaster& raster, int components);

/// From samples of 16 bits to the same with the low byte first.
void SwapBytes(ExportRaster& raster);

/// From 8-bit RGB to indices of 1, 4 or 8 bits. With more than 256 colours it stays RGB, and the palette is empty.
Palette ReduceToPalette(ExportRaster& raster);

/// By the number of components, or as indices if there is a palette. `opacities`: one for each entry, or none.
void EncodePng(ExportRaster& raster, const Palette& palette, Filters::FilterWriter& writer, double dpi,
               std::span<const uint8_t> opacities = {});

}  // namespace vnx::PDF
