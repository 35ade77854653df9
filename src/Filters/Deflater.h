#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "Common/Export.h"

struct z_stream_s;

namespace vnx::Filters {

class FilterWriter;

/// The level, 0 to 9, of all that is compressed without one of its own. At first -1: the usual trade-off.
VNX_API int GetDefaultFlateLevel();
VNX_API void SetDefaultFlateLevel(int level);

/// One deflate stream, compressed piece by piece straight into a writer's window.
class VNX_API Deflater {
public:
    /// A negative level takes the default. `raw`: without the header and the checksum of zlib.
    Deflater(int level, bool raw);
    ~Deflater();

    void Write(std::span<const uint8_t> data, FilterWriter& out);
    void Finish(FilterWriter& out);
    /// Begins another stream, wherever the last one stands.
    void Restart();

private:
    int Step(int flush, FilterWriter& out);

    std::unique_ptr<z_stream_s> mp_stream;
};

/// A complete zlib stream. For data that is at hand as a whole, this is much faster than FlateEncode.
VNX_API std::vector<uint8_t> FlateCompress(std::span<const uint8_t> data, int level = -1);

}  // namespace vnx::Filters
