#include "PDF/Image/Levels/LevelBuilders.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <tuple>
#include <vector>

#include "Common/PackedSamples.h"
#include "Common/WithConstant.h"

namespace vnx::PDF {
namespace {

constexpr uint8_t Average(uint8_t a, uint8_t b) { return static_cast<uint8_t>((a + b + 1) >> 1); }

void KeepEveryOtherPixel(const uint8_t* __restrict in, int count, auto channels, uint8_t* __restrict out) {
    for (size_t x = 0; x < static_cast<size_t>(count); ++x)
        std::memcpy(out + x * channels, in + 2 * x * channels, channels);
}

/// Averages every pixel with its right neighbour, which vectorises whatever the number of channels.
void AverageSquares(const uint8_t* upper, const uint8_t* lower, size_t size, size_t channels, uint8_t* __restrict out) {
    for (size_t i = 0; i < size - channels; ++i)
        out[i] = Average(Average(upper[i], lower[i]), Average(upper[i + channels], lower[i + channels]));
    for (size_t i = size - channels; i < size; ++i)
        out[i] = Average(upper[i], lower[i]);
}

template <int level>
void ReduceBitsTo(const ImageSlice& bits, const ImageSlice& target) {
    constexpr int side = 1 << level;
    // One byte for each pixel that a byte of bits gives, so that one addition counts for all of them.
    using Counts = std::tuple_element_t<level, std::tuple<uint64_t, uint32_t, uint16_t, uint8_t>>;
    static constexpr auto counts_of = [] {
        std::array<Counts, 256> table{};
        for (int byte = 0; byte < 256; ++byte)
            for (int bit = 0; bit < 8; ++bit)
                table[byte] += static_cast<Counts>(byte >> (7 - bit) & 1) << 8 * (bit / side);
        return table;
    }();

    const size_t size = Common::PackedSize(bits.width, 1);
    for (int y = 0; y < target.rows; ++y) {
        const uint8_t* rows[side];
        for (int i = 0; i < side; ++i)
            rows[i] = bits.Row(std::min(y * side + i, bits.rows - 1));
        uint8_t* out = target.Row(y);
        for (size_t x = 0; x < size; ++x) {
            Counts counts = 0;
            for (const uint8_t* row : rows)
                counts += counts_of[row[x]];
            std::memcpy(out + x * sizeof counts, &counts, sizeof counts);
        }
        for (size_t x = 0; x < size * sizeof(Counts); ++x)
            out[x] = static_cast<uint8_t>((out[x] * 255 + side * side / 2) >> 2 * level);
    }
}

void RepeatLastBit(const ImageSlice& bits) {
    const int padding_bits = -bits.width & 7;
    const uint8_t padding = static_cast<uint8_t>((1 << padding_bits) - 1);
    for (int y = 0; y < bits.rows; ++y) {
        uint8_t& last = bits.Row(y)[(bits.width - 1) / 8];
        last = (last >> padding_bits & 1) ? last | padding : last & ~padding;
    }
}

}  // namespace

ImageSlice HalveRows(const ImageSlice& source, uint8_t* target, size_t target_stride) {
    const ImageSlice half{target, target_stride, SizeAtLevel(source.width, 1), SizeAtLevel(source.rows, 1),
                          source.channels};
    std::vector<uint8_t> squares(source.GetRowBytes());
    for (int y = 0; y < half.rows; ++y) {
        AverageSquares(source.Row(2 * y), source.Row(std::min(2 * y + 1, source.rows - 1)), squares.size(),
                       source.channels, squares.data());
        Common::WithConstant<1, 3, 4>(half.channels, [&](auto channels) {
            KeepEveryOtherPixel(squares.data(), half.width, channels, half.Row(y));
        });
    }
    return half;
}

ImageSlice ReduceBits(const ImageSlice& bits, int level, uint8_t* target, size_t target_stride) {
    constexpr std::array reducers = {ReduceBitsTo<0>, ReduceBitsTo<1>, ReduceBitsTo<2>, ReduceBitsTo<e_max_bit_level>};
    const ImageSlice reduced{target, target_stride, SizeAtLevel(bits.width, level), SizeAtLevel(bits.rows, level), 1};
    RepeatLastBit(bits);
    reducers[level](bits, reduced);
    return reduced;
}

}  // namespace vnx::PDF
