#pragma once

#include <cstdint>

namespace vnx::PDF {

/// One character of a text element.
struct CharData {
    uint32_t char_code = 0;  ///< its bytes, the first one highest
    double x = 0;            ///< the glyph's origin in text space, before the text matrix
    double y = 0;
    const uint8_t* char_data = nullptr;  ///< points into the element's text data
    uint32_t bytes = 0;
};

/// Good as long as the element stays as it is.
using CharIterator = const CharData*;

}  // namespace vnx::PDF
