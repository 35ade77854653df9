#pragma once

#include "Image/Image.h"

namespace vnx::Img {

/// The samples keep the depth that the file has. A damaged file gives an image that is not valid.
class PNGImage : public Image {
public:
    /// `keeps_rows`: also as they are stored, in `m_file_data`, where PDF can take them over.
    explicit PNGImage(Filters::Filter& file, bool keeps_rows = true);
};

/// The samples of a PNG file, as a stream under our own filter "PNGCompress" has them: colours in place of indices.
std::unique_ptr<Filters::Filter> DecodePNGSamples(std::unique_ptr<Filters::Filter> file);

}  // namespace vnx::Img
