#pragma once

#include <array>
#include <optional>
#include <vector>

#include "Filters/JBIG2/BitInput.h"

namespace vnx::Filters::JBIG2 {

/// Annex B: a prefix names a range of numbers, and the bits behind it one of them.
class HuffmanTable {
public:
    /// Table B.`number`.
    static const HuffmanTable& Standard(int number);
    /// From the data of a table segment.
    static HuffmanTable Read(BitInput input);
    /// For the numbers from 0 on, with prefixes of these lengths; 0 for a number that doesn't occur.
    static HuffmanTable ForLengths(std::span<const uint8_t> prefix_lengths);

    /// None for "out of band", which ends a list.
    std::optional<int64_t> Decode(BitInput& input) const;

private:
    static constexpr unsigned e_max_length = 32;

    struct Range {
        unsigned prefix_length, bits;
    };
    struct Line {
        enum Kind { e_upward, e_downward, e_out_of_band };
        Range range;
        int64_t start;
        Kind kind = e_upward;
    };

    /// The ranges follow each other from `low` on. The three lengths are those of the prefixes for all that lies
    /// below, all that lies above, and "out of band".
    HuffmanTable(int64_t low, const std::vector<Range>& ranges, unsigned below, unsigned above, unsigned out_of_band);

    std::vector<Line> m_lines;  // in the order of their prefixes
    std::array<uint32_t, e_max_length + 1> m_count_by_length{};
};

}  // namespace vnx::Filters::JBIG2
