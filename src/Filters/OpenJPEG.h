#pragma once

#include <openjpeg.h>

#include <memory>

#include "Filters/MemoryFilter.h"

/// Owners for the objects of the JPEG 2000 library.
namespace vnx::Filters::OpenJPEG {

inline constexpr const char* e_failure = "JPXDecode: An error occurred reading the image";
/// The SOC and SIZ markers.
inline constexpr const char* e_codestream_start = "\xFF\x4F\xFF\x51";

template <auto destroy>
struct Destroyer {
    void operator()(auto* object) const { destroy(object); }
};

using Codec = std::unique_ptr<opj_codec_t, Destroyer<opj_destroy_codec>>;
using Stream = std::unique_ptr<opj_stream_t, Destroyer<opj_stream_destroy>>;
using Image = std::unique_ptr<opj_image_t, Destroyer<opj_image_destroy>>;

/// Reads or writes the filter, which must outlive it.
Stream OpenStream(MemoryFilter& data);

}  // namespace vnx::Filters::OpenJPEG
