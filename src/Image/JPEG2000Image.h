#pragma once

#include "Image/Image.h"

namespace vnx::Img {

/// Only the header is read. Throws when that is damaged.
class JPEG2000Image : public Image {
public:
    explicit JPEG2000Image(Filters::Filter& file);
};

}  // namespace vnx::Img
