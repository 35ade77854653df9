#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Common/AlignedBuffer.h"

namespace vnx::Filters {

/// A zlib compressor for rows of pixels. A drawn page is mostly long runs of one colour, in which general
/// compressors still hash every byte; this one leaps over them. With zlib, writing a page takes several times as
/// long as drawing it (see bench/codecs.cpp).
class PixelDeflater {
public:
    explicit PixelDeflater(size_t pixel_size);

    /// Compresses the next piece, best some hundred KB, as one block. The result is good until the next call.
    std::span<const uint8_t> Compress(std::span<const uint8_t> piece, bool is_last);

private:
    /// So many bytes as they are, then a copy of earlier ones.
    struct Sequence {
        uint32_t literals;
        uint32_t length;  ///< any; 0 for no copy
        uint32_t distance;
    };

    void FindMatches(std::span<const uint8_t> piece);
    template <class OnLiterals, class OnCopies>
    void ForEachSymbol(const uint8_t* data, OnLiterals on_literals, OnCopies on_copies) const;
    uint8_t* WriteBlock(const uint8_t* data, bool is_last);

    size_t m_pixel_size;
    std::vector<uint32_t> m_last_seen;  // by hash: a place in this piece, or a harmless one of an earlier piece
    std::vector<Sequence> m_sequences;
    Common::AlignedBuffer m_output;
    uint32_t m_checksum = 1;
    uint64_t m_pending_bits;
    unsigned m_pending_count;
};

}  // namespace vnx::Filters
