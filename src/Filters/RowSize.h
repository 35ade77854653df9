#pragma once

#include <cstddef>
#include <cstdint>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/Numeric.h"

namespace vnx::Filters {

/// The bytes of one row of packed samples. Throws unless the numbers, which may come from a file, make sense.
inline size_t RowSize(int64_t columns, int64_t components, int64_t bits_per_component) {
    VNX_CHECK(columns > 0 && components > 0 && bits_per_component > 0 && bits_per_component <= 32, "Bad image row");
    const uint64_t size = (Common::CheckedProduct(columns, components, bits_per_component) + 7) / 8;
    VNX_CHECK(size <= Common::Limits::e_max_row_bytes, "Bad image row");
    return size;
}

/// The bytes of an image that is to be held in memory as a whole. Throws when that is too much.
inline size_t ImageSize(uint64_t row_size, int64_t height) {
    const uint64_t size = Common::CheckedProduct(row_size, height);
    VNX_CHECK(size <= Common::Limits::max_stream_bytes, "Image exceeds the maximum size");
    return size;
}

}  // namespace vnx::Filters
