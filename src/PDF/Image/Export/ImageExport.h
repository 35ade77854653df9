#pragma once

#include <cstdint>

#include "Filters/FilterWriter.h"
#include "PDF/Image/ImageBase.h"

/// Writers for any image, be it an XObject or an element of a page. A `dpi` above 0 is written into the file.
namespace vnx::PDF {

class Image;

/// How a PNG file shows an image that serves as a mask.
struct PngMaskOptions {
    /// R, G, B of what a stencil paints; null for black.
    const uint8_t* mask_color = nullptr;
    /// Black, with the samples as the alpha. A stencil then paints where its bits are 1.
    bool alpha_only = false;
    /// Black, with the luminance as the alpha. A stencil is white, and as opaque as its colour is light.
    bool luminance_alpha = false;
    /// The picture becomes as large as a larger mask that is applied: scans may keep their letters there.
    bool keeps_sharp_mask = false;
};

/// Keeps the depth of gray and RGB samples. With `mask_as_palette`, a stencil is transparent where it doesn't paint.
VNX_API void WritePng(const ImageBase& image, Filters::FilterWriter& writer, double dpi = -1,
                      bool mask_as_palette = false, const PngMaskOptions& options = {});

/// For viewers that know only palettes, RGB and RGBA of up to 8 bits. A stencil is transparent where it doesn't paint.
/// With `apply_masks`, the image's soft mask, stencil or colour key becomes its alpha.
VNX_API void ExportImageAsPng(const ImageBase& image, Filters::FilterWriter& writer, double dpi = -1,
                              const PngMaskOptions& options = {}, bool apply_masks = false);

/// Keeps gray, RGB and CMYK samples as they are; all others become RGB.
VNX_API void WriteTiff(const ImageBase& image, Filters::FilterWriter& writer, double dpi = -1);

/// Whether the image's JPEG data, taken for a file, shows what the image shows. `Image::ExportAsJpeg` then copies it.
bool HasJpegFile(const Image& image);

/// Copies the stream's data if it is a PNG file, under our own filter "PNGCompress". False when it isn't.
bool CopyStoredPng(const SDF::Obj* image, Filters::FilterWriter* writer);

}  // namespace vnx::PDF
