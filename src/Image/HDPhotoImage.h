#pragma once

#include "Image/Image.h"

namespace vnx::Img {

/// A JPEG XR file, with 1, 8 or 16 bits a sample. The image is not valid in a build without that format.
class HDPhotoImage : public Image {
public:
    /// `profile`: an ICC profile to take in place of that of the file, or null.
    HDPhotoImage(Filters::Filter& file, Filters::Filter* profile);
};

}  // namespace vnx::Img
