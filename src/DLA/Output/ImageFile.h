#pragma once

#include "DLA/Regions/Graphics.h"

namespace vnx::DLA {

/// The file that a picture's name stands for, turned as the page shows it. The name's ending tells the format.
/// `jpeg_quality` goes up to 100; -1 leaves it to the encoder.
std::vector<uint8_t> MakeImageFile(const Image& image, int jpeg_quality = -1);

/// A PNG file with nothing to see, in place of a picture that can't be read.
std::vector<uint8_t> MakeBlankImageFile();

}  // namespace vnx::DLA
