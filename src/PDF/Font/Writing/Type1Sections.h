#pragma once

#include <vector>

#include "Common/ByteSpan.h"

namespace vnx::PDF::Fnt {

/// A Type 1 font file in the form in which documents embed it.
struct Type1Sections {
    std::vector<uint8_t> data;  ///< without the segment headers of a PFB file
    size_t length1 = 0;         ///< clear text
    size_t length2 = 0;         ///< encrypted
    size_t length3 = 0;         ///< the zeros and "cleartomark"
};

/// Of a PFB or PFA file; throws for anything else.
Type1Sections DetermineType1Lengths(Common::ByteSpan file);

}  // namespace vnx::PDF::Fnt
