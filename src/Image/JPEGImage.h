#pragma once

#include "Image/Image.h"

namespace vnx::Img {

/// Only the header is read. Throws when that is damaged.
class JPEGImage : public Image {
public:
    explicit JPEGImage(Filters::Filter& file);
};

/// Throws when the header is damaged.
bool IsProgressiveJPEG(std::span<const uint8_t> file);

/// Writes the resolution into the JFIF segment, if there is one, and removes the Exif and Photoshop segments, which
/// might tell another.
void PatchJFIFDensity(std::vector<uint8_t>& file, double dpi);

}  // namespace vnx::Img
