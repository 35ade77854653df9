#pragma once

#include "Image/Image.h"

namespace vnx::Img {

/// Only the header is read. Throws when that is damaged. Of a file that stores RGB, and says so only by the names of
/// its components, the copy gets an Adobe marker.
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
