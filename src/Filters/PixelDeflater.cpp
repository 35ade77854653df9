#include "Filters/PixelDeflater.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>

#include "Filters/HuffmanCode.h"
#include "Filters/MatchLength.h"

namespace vnx::Filters {
namespace {

constexpr uint64_t e_zlib_header = 0x0178;
constexpr size_t e_window_size = 32768;
constexpr uint32_t e_shortest_copy = 3;
constexpr uint32_t e_longest_copy = 258;
constexpr size_t e_end_of_block = 256;
constexpr size_t e_distance_symbols = 30;
constexpr int e_hash_bits = 14;

/// A symbol, and the bits behind its word that tell the exact number.
struct Symbol {
    uint32_t index, extra, extra_length;
};

/// Deflate gives each power of two 2^precision symbols.
constexpr Symbol LogarithmicSymbol(uint32_t number, int precision) {
    const uint32_t extra_length = std::bit_width(number >> (precision + 1));
    return {(extra_length << precision) + (number >> extra_length), number & ((1 << extra_length) - 1), extra_length};
}

constexpr Symbol LengthSymbol(uint32_t length) {
    Symbol symbol = length == e_longest_copy ? Symbol{28, 0, 0} : LogarithmicSymbol(length - e_shortest_copy, 2);
    symbol.index += e_end_of_block + 1;
    return symbol;
}

constexpr Symbol DistanceSymbol(uint32_t distance) { return LogarithmicSymbol(distance - 1, 1); }

uint32_t Load32(const uint8_t* bytes) {
    uint32_t value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

/// A copy from far away pays for its distance in each of its parts. So it ends early where a long run begins, as
/// one does behind the first byte of a blank row.
inline size_t FarMatchLength(const uint8_t* here, size_t distance, size_t pixel_size, const uint8_t* end) {
    constexpr size_t lead = 9;
    const uint8_t* const part_end = here + std::min<size_t>(end - here, e_longest_copy);
    const size_t length = MatchLength(here, distance, part_end);
    if (length < e_longest_copy)
        return length;
    const bool is_run = MatchLength(here + lead, pixel_size, part_end) == e_longest_copy - lead;
    return is_run ? lead : length + MatchLength(part_end, distance, end);
}

/// Least significant bit first. It stores eight bytes at a time, so its memory must have that much to spare.
struct BitSink {
    /// At most 56 bits between two calls of Store.
    void Add(uint64_t value, unsigned length) {
        bits |= value << count;
        count += length;
    }
    void Add(HuffmanCode::Word word) { Add(word.bits, word.length); }
    void Store() {
        std::memcpy(next, &bits, sizeof bits);
        next += count / 8;
        bits >>= count & ~7u;
        count %= 8;
    }
    void Write(uint64_t value, unsigned length) {
        Add(value, length);
        Store();
    }

    uint8_t* next;
    uint64_t bits;
    unsigned count;
};

/// The lengths of the words are written plainly, with four bits each: 170 bytes a block.
inline void WriteBlockHeader(bool is_last, const HuffmanCode& main_code, const HuffmanCode& distance_code,
                             BitSink& sink) {
    constexpr unsigned own_codes = 2, length_symbols = 19;
    sink.Write(is_last | own_codes << 1, 3);
    sink.Write(HuffmanCode::e_max_symbols - 257, 5);
    sink.Write(e_distance_symbols - 1, 5);
    sink.Write(length_symbols - 4, 4);
    for (unsigned i = 0; i < length_symbols; ++i)
        sink.Write(i < 3 ? 0 : 4, 3);  // the first three stand for repeats

    constexpr uint8_t reversed[] = {0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15};
    for (size_t symbol = 0; symbol < HuffmanCode::e_max_symbols; ++symbol)
        sink.Write(reversed[main_code[symbol].length], 4);
    for (size_t symbol = 0; symbol < e_distance_symbols; ++symbol)
        sink.Write(reversed[distance_code[symbol].length], 4);
}

}  // namespace

PixelDeflater::PixelDeflater(size_t pixel_size)
    : m_pixel_size(pixel_size), m_last_seen(1 << e_hash_bits), m_pending_bits(e_zlib_header), m_pending_count(16) {}

/// Greedy, with two candidates: the last place that had the same four bytes, and the pixel to the left.
void PixelDeflater::FindMatches(std::span<const uint8_t> piece) {
    const uint8_t* const data = piece.data();
    const uint8_t* const end = data + piece.size();
    uint32_t* const last_seen = m_last_seen.data();
    const size_t pixel_size = m_pixel_size;
    m_sequences.clear();

    size_t literals_start = 0;
    for (size_t at = pixel_size; at + 4 <= piece.size();) {
        const uint32_t bytes = Load32(data + at);
        size_t distance = at - std::exchange(last_seen[bytes * 0x9E3779B1 >> (32 - e_hash_bits)], at);
        size_t length = 0;
        if (distance - 1 < e_window_size && Load32(data + at - distance) == bytes)
            length = FarMatchLength(data + at, distance, pixel_size, end);
        if (Load32(data + at - pixel_size) == bytes) {
            // A near copy is cheaper, above all when it is long enough to be written in many parts.
            if (const size_t run = MatchLength(data + at, pixel_size, end);
                run >= std::min<size_t>(length, e_longest_copy)) {
                length = run;
                distance = pixel_size;
            }
        }
        if (length == 0) {
            at += 1 + (at - literals_start) / 32;  // hurry through what doesn't repeat
            continue;
        }
        m_sequences.push_back({uint32_t(at - literals_start), uint32_t(length), uint32_t(distance)});
        literals_start = at += length;
    }
    m_sequences.push_back({uint32_t(piece.size() - literals_start), 0, 1});
}

/// Calls `on_literals(bytes)` and `on_copies(length, distance, times)`, with copies cut to what deflate can say.
template <class OnLiterals, class OnCopies>
void PixelDeflater::ForEachSymbol(const uint8_t* data, OnLiterals on_literals, OnCopies on_copies) const {
    for (const Sequence& sequence : m_sequences) {
        on_literals(std::span(data, sequence.literals));
        data += sequence.literals + sequence.length;

        const Symbol distance = DistanceSymbol(sequence.distance);
        uint32_t rest = sequence.length;
        if (rest > e_longest_copy) {
            const uint32_t times = (rest - e_shortest_copy) / e_longest_copy;
            on_copies(LengthSymbol(e_longest_copy), distance, times);
            rest -= times * e_longest_copy;
        }
        if (rest > e_longest_copy) {
            on_copies(LengthSymbol(e_shortest_copy), distance, 1);
            rest -= e_shortest_copy;
        }
        if (rest > 0)
            on_copies(LengthSymbol(rest), distance, 1);
    }
}

/// Returns the end of the output.
uint8_t* PixelDeflater::WriteBlock(const uint8_t* data, bool is_last) {
    std::array<uint32_t, HuffmanCode::e_max_symbols> main_counts{};
    std::array<uint32_t, e_distance_symbols> distance_counts{};
    main_counts[e_end_of_block] = 1;
    ForEachSymbol(
        data,
        [&](std::span<const uint8_t> literals) {
            for (const uint8_t byte : literals)
                ++main_counts[byte];
        },
        [&](Symbol length, Symbol distance, uint32_t times) {
            main_counts[length.index] += times;
            distance_counts[distance.index] += times;
        });
    const HuffmanCode main_code(main_counts), distance_code(distance_counts);

    BitSink sink{m_output.GetData(), m_pending_bits, m_pending_count};
    WriteBlockHeader(is_last, main_code, distance_code, sink);
    ForEachSymbol(
        data,
        [&](std::span<const uint8_t> literals) {
            for (; literals.size() >= 3; literals = literals.subspan(3)) {
                sink.Add(main_code[literals[0]]);
                sink.Add(main_code[literals[1]]);
                sink.Add(main_code[literals[2]]);
                sink.Store();
            }
            for (const uint8_t byte : literals)
                sink.Add(main_code[byte]);
            sink.Store();
        },
        [&](Symbol length, Symbol distance, uint32_t times) {
            BitSink copy{};
            copy.Add(main_code[length.index]);
            copy.Add(length.extra, length.extra_length);
            copy.Add(distance_code[distance.index]);
            copy.Add(distance.extra, distance.extra_length);
            for (; times > 0; --times)
                sink.Write(copy.bits, copy.count);
        });
    sink.Add(main_code[e_end_of_block]);
    sink.Store();
    if (is_last) {
        sink.Write(0, -sink.count % 8);
        sink.Write(__builtin_bswap32(m_checksum), 32);
    }
    m_pending_bits = sink.bits;
    m_pending_count = sink.count;
    return sink.next;
}

std::span<const uint8_t> PixelDeflater::Compress(std::span<const uint8_t> piece, bool is_last) {
    if (const size_t worst_case = 2 * piece.size() + 256; m_output.GetSize() < worst_case)
        m_output.Allocate(worst_case);
    m_checksum = libdeflate_adler32(m_checksum, piece.data(), piece.size());
    FindMatches(piece);
    return {m_output.GetData(), WriteBlock(piece.data(), is_last)};
}

}  // namespace vnx::Filters
