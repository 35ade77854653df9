#pragma once

#include <memory>
#include <optional>

#include "Common/CancelFlag.h"
#include "PDF/Image/Image.h"

namespace vnx::PDF {

/// Between images and bitmaps.
namespace image_conv {

/// Alpha becomes a soft mask if the bitmap has the flag for translucency, and otherwise a stencil.
Image Bitmap2PDF(SDF::SDFDoc& doc, const Platform::Bitmap& bitmap, const SDF::Obj* hints);

// These return null when they are cancelled. `decode` may be null.

/// From 8-bit RGB or, with `alpha`, RGBA.
std::unique_ptr<Platform::Bitmap> CreateRGB(int width, int height, std::unique_ptr<Filters::Filter> samples, bool alpha,
                                            const Common::CancelFlag* cancel = nullptr);
/// With `fill` (0xAARRGGBB), the samples are a stencil that paints in that colour.
std::unique_ptr<Platform::Bitmap> CreateGray(int width, int height, std::unique_ptr<Filters::Filter> samples, int bpc,
                                             const SDF::Obj* decode, std::optional<uint32_t> fill = std::nullopt,
                                             const Common::CancelFlag* cancel = nullptr);
std::unique_ptr<Platform::Bitmap> CreateIndexed(int width, int height, std::unique_ptr<Filters::Filter> samples,
                                                int bpc, const ColorSpace& color_space, const SDF::Obj* decode,
                                                const Common::CancelFlag* cancel = nullptr);

}  // namespace image_conv

/// Any image as a bitmap, without its masks: gray and Indexed ones with a palette, all others as RGB.
VNX_API std::unique_ptr<Platform::Bitmap> IMPL_VNX_ImageGetBitmap(const ImageBase& image,
                                                                  const Common::CancelFlag* cancel = nullptr);

/// Gives the image a dithered stencil in place of its soft mask, and takes the matte out of its colours. False: it
/// looks the same, since nothing was half see-through.
bool ConvertSoftMaskToMask(const Image& image, SDF::Obj* soft_mask);

}  // namespace vnx::PDF
