#include "Filters/JBIG2/HuffmanTable.h"

namespace vnx::Filters::JBIG2 {

HuffmanTable::HuffmanTable(int64_t low, const std::vector<Range>& ranges, unsigned below, unsigned above,
                           unsigned out_of_band) {
    int64_t next = low;
    for (const Range& range : ranges) {
        m_lines.push_back({range, next});
        next += int64_t{1} << range.bits;
    }
    m_lines.push_back({
        {below, 32},
        low - 1, Line::e_downward
    });
    m_lines.push_back({
        {above, 32},
        next
    });
    m_lines.push_back({
        {out_of_band, 0},
        0, Line::e_out_of_band
    });

    const auto length = [](const Line& line) { return line.range.prefix_length; };
    std::erase_if(m_lines, [&](const Line& line) { return length(line) == 0 || length(line) > e_max_length; });
    std::ranges::stable_sort(m_lines, {}, length);
    for (const Line& line : m_lines)
        ++m_count_by_length[length(line)];
}

const HuffmanTable& HuffmanTable::Standard(int number) {
    // clang-format off
    static const auto& tables = *new std::vector<HuffmanTable>{
        {0, {{1, 4}, {2, 8}, {3, 16}}, 0, 3, 0},
        {0, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 0, 6, 6},
        {-256, {{8, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 8, 7, 6},
        {1, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 0, 5, 0},
        {-255, {{7, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 7, 6, 0},
        {-2048, {{5, 10}, {4, 9}, {4, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {2, 7}, {3, 7}, {3, 8}, {4, 9}, {4, 10}},
         6, 6, 0},
        {-1024, {{4, 9}, {3, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {4, 5}, {5, 5}, {5, 6}, {4, 7}, {3, 8}, {3, 9},
                 {3, 10}}, 5, 5, 0},
        {-15, {{9, 3}, {8, 1}, {8, 1}, {9, 0}, {7, 0}, {4, 0}, {2, 1}, {5, 0}, {6, 0}, {3, 4}, {6, 1}, {4, 4}, {4, 5},
               {5, 6}, {5, 7}, {6, 7}, {7, 8}, {6, 10}}, 9, 9, 2},
        {-31, {{8, 4}, {9, 2}, {8, 2}, {9, 1}, {7, 1}, {4, 1}, {3, 1}, {3, 1}, {5, 1}, {6, 1}, {3, 5}, {6, 2}, {4, 5},
               {4, 6}, {5, 7}, {5, 8}, {6, 8}, {7, 9}, {6, 11}}, 9, 9, 2},
        {-21, {{7, 4}, {8, 0}, {7, 0}, {5, 0}, {2, 2}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {2, 6}, {5, 5}, {6, 5}, {6, 6},
               {6, 7}, {6, 8}, {6, 9}, {6, 10}, {7, 11}}, 8, 8, 2},
        {1, {{1, 0}, {2, 1}, {4, 0}, {4, 1}, {5, 1}, {5, 2}, {6, 2}, {7, 2}, {7, 3}, {7, 4}, {7, 5}, {7, 6}}, 0, 7, 0},
        {1, {{1, 0}, {2, 0}, {3, 1}, {5, 0}, {5, 1}, {6, 1}, {7, 0}, {7, 1}, {7, 2}, {7, 3}, {7, 4}, {8, 5}}, 0, 8, 0},
        {1, {{1, 0}, {3, 0}, {4, 0}, {5, 0}, {4, 1}, {3, 3}, {6, 1}, {6, 2}, {6, 3}, {6, 4}, {6, 5}, {7, 6}}, 0, 7, 0},
        {-2, {{3, 0}, {3, 0}, {1, 0}, {3, 0}, {3, 0}}, 0, 0, 0},
        {-24, {{7, 4}, {6, 2}, {5, 1}, {4, 0}, {3, 0}, {1, 0}, {3, 0}, {4, 0}, {5, 1}, {6, 2}, {7, 4}}, 7, 7, 0},
    };
    // clang-format on
    return tables[number - 1];
}

HuffmanTable HuffmanTable::Read(BitInput input) {
    Flags flags(input.Read(8));
    const bool has_out_of_band = flags.Take();
    const int prefix_size = flags.Take(3) + 1, range_size = flags.Take(3) + 1;
    const int64_t low = input.ReadSigned(32), high = input.ReadSigned(32);

    std::vector<Range> ranges;
    for (int64_t next = low; next < high; next += int64_t{1} << ranges.back().bits) {
        ranges.push_back({input.Read(prefix_size), input.Read(range_size)});
        VNX_CHECK(ranges.back().bits <= 32 && ranges.size() <= 1 << 16, e_damaged);
    }
    return {low, ranges, input.Read(prefix_size), input.Read(prefix_size),
            has_out_of_band ? input.Read(prefix_size) : 0};
}

HuffmanTable HuffmanTable::ForLengths(std::span<const uint8_t> prefix_lengths) {
    std::vector<Range> ranges;
    for (const uint8_t length : prefix_lengths)
        ranges.push_back({length, 0});
    return {0, ranges, 0, 0, 0};
}

std::optional<int64_t> HuffmanTable::Decode(BitInput& input) const {
    // Prefixes of one length are consecutive numbers; `rank` counts from the first of them.
    size_t shorter = 0;
    uint64_t rank = 0;
    for (unsigned length = 1; length <= e_max_length; ++length) {
        rank = rank << 1 | input.ReadBit();
        if (rank < m_count_by_length[length]) {
            const Line& line = m_lines[shorter + rank];
            if (line.kind == Line::e_out_of_band)
                return std::nullopt;
            const int64_t offset = input.Read(line.range.bits);
            return line.kind == Line::e_upward ? line.start + offset : line.start - offset;
        }
        rank -= m_count_by_length[length];
        shorter += m_count_by_length[length];
    }
    VNX_THROW(e_damaged);
}

}  // namespace vnx::Filters::JBIG2
