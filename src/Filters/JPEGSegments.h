#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vnx::Filters::JPEG {

enum Marker : uint8_t {
    e_baseline_frame = 0xC0,
    e_progressive_frame = 0xC2,
    e_end_of_image = 0xD9,
    e_start_of_scan = 0xDA,
    e_jfif = 0xE0,
    e_exif = 0xE1,
    e_photoshop = 0xED
};

struct Segment {
    uint8_t marker;
    size_t start;  ///< of the marker's first fill byte
    size_t data;   ///< behind the length
    size_t end;
};

/// Those before the image data, as far as they lie in `file`.
std::vector<Segment> FindSegments(std::span<const uint8_t> file);

}  // namespace vnx::Filters::JPEG
