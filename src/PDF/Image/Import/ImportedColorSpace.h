#pragma once

#include <span>

#include "PDF/Color/ColorSpace.h"

namespace vnx::Img {
class Image;
}

namespace vnx::PDF {

/// Adds to the document what the colour space of an image file needs. Empty when the file doesn't tell its colours.
ColorSpace CreateColorSpaceForImage(SDF::SDFDoc& doc, const Img::Image& image);

/// An Indexed space. Each entry of the palette has `entry_size` bytes, of which the first are R, G and B.
ColorSpace CreatePaletteCS(SDF::SDFDoc& doc, std::span<const uint8_t> palette, size_t entry_size);

}  // namespace vnx::PDF
