/*
 * Compresses data in two ways. Deflater streams through zlib: Write and Finish both loop over
 * Step, which lets deflate write straight into the writer's window, and after Finish a Restart is
 * needed before more data. FlateCompress handles data that is whole in memory with libdeflate.
 * Both pass their level through EffectiveLevel, which falls back on a default shared by all
 * threads.
 */
#include "Filters/Deflater.h"

#define ZLIB_CONST
#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <atomic>

#include "Common/Allocators.h"
#include "Common/Exception.h"
#include "Common/Numeric.h"
#include "Common/Owned.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters {
namespace {

constexpr const char* e_cannot_encode = "Error encoding a Flate stream";
constexpr size_t e_state_size = 256 * 1024;

std::atomic<int> default_level = -1;

int EffectiveLevel(int level) {
    constexpr int usual_level = 6;
    // A negative level takes the default, and 6 if that is negative too. Level 0 stays as it is,
    // and 12 becomes 9.
    if (level < 0)
        level = default_level;
    return level < 0 ? usual_level : std::min(level, Z_BEST_COMPRESSION);
}

/// Each thread keeps its last one: to touch the memory of a new one takes longer than to compress a small stream.
libdeflate_compressor* GetCompressor(int level, size_t data_size) {
    thread_local Common::Owned<libdeflate_compressor, libdeflate_free_compressor> compressor;
    thread_local int its_level = 0;
    // A change of level needs a new compressor, so a thread that alternates between two levels
    // allocates each time.
    if (!compressor || its_level != level) {
        compressor.reset(libdeflate_alloc_compressor(level));
        its_level = level;
        if (compressor && level > 1)  // whose tables take at least as much
            PrepareToFill(compressor.get(), e_state_size + std::min(data_size, e_state_size));
    }
    if (!compressor)
        FailToAllocate(e_state_size);
    return compressor.get();
}

}  // namespace

int GetDefaultFlateLevel() { return default_level; }

void SetDefaultFlateLevel(int level) { default_level = std::clamp(level, -1, Z_BEST_COMPRESSION); }

Deflater::Deflater(int level, bool raw) : mp_stream(std::make_unique<z_stream>()) {
    constexpr int memory_level = 8;
    // Negative window bits make zlib leave out its header and checksum.
    if (deflateInit2(mp_stream.get(), EffectiveLevel(level), Z_DEFLATED, raw ? -MAX_WBITS : MAX_WBITS, memory_level,
                     Z_DEFAULT_STRATEGY) != Z_OK)
        FailToAllocate(e_state_size);
}

Deflater::~Deflater() { deflateEnd(mp_stream.get()); }

int Deflater::Step(int flush, FilterWriter& out) {
    // Without room, deflate could make no progress and would report an error.
    VNX_CHECK(out.FillBuffer() != 0, "The attached stream is corrupt");
    const std::span<uint8_t> window = out.Window();
    // zlib counts in uInt, which may be narrower than size_t. A larger window is used only in
    // part, and the next Step goes on behind it.
    const uInt room = Common::SaturateCast<uInt>(window.size());
    mp_stream->next_out = window.data();
    mp_stream->avail_out = room;
    const int result = deflate(mp_stream.get(), flush);
    out.Advance(room - mp_stream->avail_out);
    return result;
}

void Deflater::Write(std::span<const uint8_t> data, FilterWriter& out) {
    while (!data.empty()) {
        const uInt offered = Common::SaturateCast<uInt>(data.size());
        mp_stream->next_in = data.data();
        mp_stream->avail_in = offered;
        VNX_CHECK(Step(Z_NO_FLUSH, out) == Z_OK, e_cannot_encode);
        // avail_in is what deflate has left over: of 1000 bytes offered with 300 left, 700 are
        // passed. The loop ends only when zlib has taken everything, so the caller's data need not
        // outlive the call.
        data = data.subspan(offered - mp_stream->avail_in);
    }
}

void Deflater::Finish(FilterWriter& out) {
    int result = Z_OK;
    // With Z_FINISH, Z_OK means that the output room ran out first; Z_STREAM_END comes once the
    // whole stream is written.
    while (result == Z_OK)
        result = Step(Z_FINISH, out);
    VNX_CHECK(result == Z_STREAM_END, e_cannot_encode);
}

// Keeps the level, the format and the allocated memory.
void Deflater::Restart() { VNX_CHECK(deflateReset(mp_stream.get()) == Z_OK, e_cannot_encode); }

std::vector<uint8_t> FlateCompress(std::span<const uint8_t> data, int level) {
    libdeflate_compressor* compressor = GetCompressor(EffectiveLevel(level), data.size());
    // The bound covers the worst case, so data that can't be compressed fit as well.
    Common::AlignedBuffer room(libdeflate_zlib_compress_bound(compressor, data.size()));
    PrepareToFill(room.GetData(), std::min(room.GetSize() / 2, e_huge_page_size / 2));
    const size_t size = libdeflate_zlib_compress(compressor, data.data(), data.size(), room.GetData(), room.GetSize());
    VNX_CHECK(size > 0, e_cannot_encode);
    // The copy has the exact size, so the result doesn't hold on to the much larger room.
    return CopyBytes({room.GetData(), size});
}

}  // namespace vnx::Filters
