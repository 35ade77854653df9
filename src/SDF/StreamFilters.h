#pragma once

#include <memory>
#include <vector>

#include "Common/Hook.h"
#include "SDF/Obj.h"

// The chain of filters that decodes a stream.
namespace vnx::SDF {

/// The decoder for one filter name, long or short, reading from `input`. `parms` may be null. `stream` is the stream
/// or the dictionary of an inline image, whose geometry some decoders need; it may be null too.
std::unique_ptr<Filters::Filter> StreamCreateDecodeFilter(std::string_view name, const Obj* parms,
                                                          std::unique_ptr<Filters::Filter> input, const Obj* stream);

/// The predictor stage that the parameters ask for, else `input` itself.
std::unique_ptr<Filters::Filter> StreamCreatePredictorFilter(const Obj& parms, std::unique_ptr<Filters::Filter> input);

/// The decoders for a /Filter and /DecodeParms, each a single value, an array or null.
std::unique_ptr<Filters::Filter> StreamCreateDecodeChain(const Obj* filter, const Obj* parms,
                                                         std::unique_ptr<Filters::Filter> input, const Obj* stream,
                                                         bool stop_before_last = false);

/// The long name for a short one, which only inline images may have. Others stay as they are.
std::string_view GetLongFilterName(std::string_view name);

/// In a damaged file, one letter of a filter's name may be wrong. Sets it right in a dictionary that belongs to no
/// document yet.
void MendFilterNames(const Obj& dict);

bool HasImageFilter(const Obj& stream);
/// Throws when the stream names a decoder for images. Those consult other objects, so data that is needed while objects
/// are being loaded or decoded may not use them.
void CheckNoImageFilter(const Obj& stream);

/// All decoded data of a stream. Throws above `max_size` or `Limits::max_stream_bytes`.
VNX_API std::vector<uint8_t> ReadDecodedStream(const Obj& stream, uint64_t max_size = UINT64_MAX);

/// Once all of a stream is read: whether its compressed data was damaged or ended too soon, for which decoders don't
/// throw.
bool HasEndedEarly(const Filters::Filter& decoder);
/// Notes it if so.
void NoteIfCutShort(const Obj& stream, Filters::Filter& decoder);
/// The same question, for which it reads the stream.
VNX_API bool IsCutShort(const Obj& stream);

/// What the JPEG 2000 decoder must know of an image's colour space.
struct JPXImageInfo {
    int components = -1;  ///< -1: of the file's own colour space.
    int bits_per_component = 8;
    bool as_stored = false;  ///< Where the decoder would make RGB of the samples.
};
inline Common::Hook<JPXImageInfo(const Obj& image)> describe_jpx_image;

/// The samples of a PNG file, for our own filter "PNGCompress".
inline Common::Hook<std::unique_ptr<Filters::Filter>(std::unique_ptr<Filters::Filter> png)> decode_png_samples;

}  // namespace vnx::SDF
