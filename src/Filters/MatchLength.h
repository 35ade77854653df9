#pragma once

#include <emmintrin.h>

#include <bit>
#include <cstddef>
#include <cstdint>

namespace vnx::Filters {

/// How many bytes from `here` up to `end` repeat those that lie `distance` before them.
inline size_t MatchLength(const uint8_t* here, size_t distance, const uint8_t* end) {
    const auto load = [](const uint8_t* bytes) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes)); };
    const uint8_t* at = here;
    for (; end - at >= 16; at += 16)
        if (const unsigned equal = _mm_movemask_epi8(_mm_cmpeq_epi8(load(at), load(at - distance))); equal != 0xFFFF)
            return at - here + std::countr_one(equal);
    while (at < end && *at == *(at - distance))
        ++at;
    return at - here;
}

}  // namespace vnx::Filters
