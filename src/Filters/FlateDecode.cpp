#include "Filters/FlateDecode.h"

#define ZLIB_CONST
#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>

#include "Common/Allocators.h"
#include "Common/Numeric.h"
#include "Common/Owned.h"

namespace vnx::Filters {
namespace {

constexpr size_t e_piece_size = 32 * 1024;

// Decoding at once is up to three times as fast as zlib, but needs memory for all of the input and output.
constexpr size_t e_max_input_at_once = 4 << 20;
constexpr size_t e_max_output_at_once = 16 << 20;

}  // namespace

struct FlateDecode::Inflater : z_stream {
    explicit Inflater(bool raw) : z_stream{} {
        if (inflateInit2(this, raw ? -MAX_WBITS : MAX_WBITS) != Z_OK)
            FailToAllocate(size_t{1} << MAX_WBITS);
    }
    ~Inflater() { inflateEnd(this); }
};

FlateDecode::FlateDecode(std::unique_ptr<Filter> source, bool raw)
    : ReadingFilter(std::move(source), 0), m_is_raw(raw) {}

FlateDecode::~FlateDecode() = default;

size_t FlateDecode::Process() {
    if (m_is_finished || !mp_attached)
        return 0;
    if (!mp_inflater) {
        if (size_t size = 0; !m_is_in_pieces && DecodeAtOnce(size))
            return size;
        mp_output = std::make_unique_for_overwrite<uint8_t[]>(e_piece_size);
        UseBuffer({mp_output.get(), e_piece_size});
        mp_inflater = std::make_unique<Inflater>(m_is_raw);
    }
    return DecodePiece();
}

/// Takes nothing from the source when the stream is large or damaged.
bool FlateDecode::DecodeAtOnce(size_t& size) {
    const std::span<const uint8_t> input = mp_attached->PeekRest(e_max_input_at_once);
    if (input.empty())
        return false;
    const Common::Owned<libdeflate_decompressor, libdeflate_free_decompressor> decompressor(
        libdeflate_alloc_decompressor());
    const auto decompress = m_is_raw ? libdeflate_deflate_decompress_ex : libdeflate_zlib_decompress_ex;

    // Room beyond the usual size isn't touched unless it is used, so a generous guess costs nothing.
    for (const size_t guess : {12 * input.size() + 4096, 1100 * input.size()}) {
        const size_t capacity = std::min(guess, e_max_output_at_once);
        mp_output = std::make_unique_for_overwrite<uint8_t[]>(capacity);
        PrepareToFill(mp_output.get(), std::min({capacity, 4 * input.size(), e_huge_page_size / 2}));
        size_t used = 0;
        const libdeflate_result result = decompressor ? decompress(decompressor.get(), input.data(), input.size(),
                                                                   mp_output.get(), capacity, &used, &size)
                                                      : LIBDEFLATE_BAD_DATA;
        if (result == LIBDEFLATE_SUCCESS) {
            mp_attached->Consume(used);
            UseBuffer({mp_output.get(), size});
            m_is_finished = true;
            return true;
        }
        if (result != LIBDEFLATE_INSUFFICIENT_SPACE || capacity == e_max_output_at_once)
            break;
    }
    return false;
}

size_t FlateDecode::DecodePiece() {
    z_stream& stream = *mp_inflater;
    stream.next_out = Buffer().data();
    stream.avail_out = e_piece_size;
    while (stream.avail_out > 0 && !m_is_finished) {
        const std::span<const uint8_t> input = m_source.Window();
        const uInt offered = Common::SaturateCast<uInt>(input.size());
        stream.next_in = input.data();
        stream.avail_in = offered;
        const int result = inflate(&stream, Z_NO_FLUSH);
        m_source.Advance(offered - stream.avail_in);
        if (result == Z_MEM_ERROR)
            FailToAllocate(size_t{1} << MAX_WBITS);
        m_is_finished = result != Z_OK;
        m_has_ended_early = m_is_finished && result != Z_STREAM_END && stream.total_in > 0;
        if (m_has_ended_early)
            ReportDamage();
    }
    m_source.CleanUp();
    return e_piece_size - stream.avail_out;
}

}  // namespace vnx::Filters
