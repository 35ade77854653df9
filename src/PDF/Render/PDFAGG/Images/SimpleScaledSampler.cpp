/*
 * Scales images that stand upright or lie on their side. The constructor turns the latter into
 * upright ones by transposing them, and sets up a table of pixel indices and weights for each axis
 * of the box. Sample then works in two passes: CombineRows merges image rows into one, just as
 * wide as the run needs, and CombineColumns merges neighbouring pixels of that. Sampling changes
 * nothing but the output and the caller's scratch.
 */
#include "PDF/Render/PDFAGG/Images/SimpleScaledSampler.h"

#include <algorithm>
#include <cstring>

#include "Common/WithConstant.h"

namespace vnx::PDF {
namespace {

constexpr int e_bits = AxisMapTable::e_weight_bits;
constexpr uint32_t e_half = 1 << (e_bits - 1);

// `indices[x]` is the first of `taps` neighbouring pixels, whose weights stand together in
// `weights`. `e_half` makes the shift round: 100 and 201 at equal weights give 150.5 and so 151.
void CombineColumns(const uint8_t* row, auto channels, auto taps, const int32_t* indices, const uint16_t* weights,
                    int length, uint8_t* __restrict out) {
    for (int x = 0; x < length; ++x, weights += taps, out += channels) {
        const uint8_t* in = row + static_cast<size_t>(indices[x]) * channels;
        if (taps == 1) {
            std::memcpy(out, in, channels);
            continue;
        }
        for (int channel = 0; channel < channels; ++channel) {
            uint32_t sum = e_half;
            for (int tap = 0; tap < taps; ++tap)
                sum += in[tap * channels + channel] * weights[tap];
            out[channel] = static_cast<uint8_t>(sum >> e_bits);
        }
    }
}

/// In 16 bits, which do for a few rows and make the vectors twice as long.
template <int taps>
void AddFewRows(const uint8_t* first, size_t stride, const uint16_t* weights, size_t size, uint8_t* __restrict out) {
    uint16_t parts[taps];  // of 256
    // Rounding the running sum and not each weight makes the parts add up to 256: three equal
    // weights become 85, 86 and 85. So no sum below exceeds 255 * 256 + 128, which fits 16 bits.
    for (uint32_t tap = 0, sum = 0, given = 0; tap < taps; given += parts[tap++])
        parts[tap] = static_cast<uint16_t>((((sum += weights[tap]) * 256 + e_half) >> e_bits) - given);
    for (size_t i = 0; i < size; ++i) {
        uint16_t sum = 128;
        for (int tap = 0; tap < taps; ++tap)
            sum += first[tap * stride + i] * parts[tap];
        out[i] = static_cast<uint8_t>(sum >> 8);
    }
}

void AddManyRows(const uint8_t* row, size_t stride, std::span<const uint16_t> weights, size_t size, uint8_t* out,
                 std::vector<uint32_t>& sums) {
    // Goes through the image row by row, with a 32-bit sum for each byte. Starting from `e_half`
    // rounds the final shift.
    sums.assign(size, e_half);
    for (const uint16_t weight : weights) {
        std::transform(row, row + size, sums.begin(), sums.begin(),
                       [weight](uint16_t value, uint32_t sum) { return sum + value * weight; });
        row += stride;
    }
    std::ranges::transform(sums, out, [](uint32_t sum) { return static_cast<uint8_t>(sum >> e_bits); });
}

// The pixel in column 5 of row 40 goes to column 40 of row 5.
void TransposePixels(const ImageSlice& from, auto channels, const ImageSlice& to) {
    constexpr int e_band = 32;  // so many rows stay in the cache while their columns are read
    for (int top = 0; top < from.rows; top += e_band) {
        const int count = std::min(e_band, from.rows - top);
        const size_t stride = from.stride;
        for (int x = 0; x < from.width; ++x) {
            const uint8_t* in = from.Row(top) + static_cast<size_t>(x) * channels;
            uint8_t* out = to.Row(x) + static_cast<size_t>(top) * channels;
            for (int i = 0; i < count; ++i)
                std::memcpy(out + i * channels, in + i * stride, channels);
        }
    }
}

}  // namespace

// The order of the members matters: Transpose fills `m_transposed` while `m_slice` is being set,
// and both tables need the size of `m_slice`. For an image on its side, device x follows image y,
// so the columns take `m_c` and the rows `m_b`.
SimpleScaledSampler::SimpleScaledSampler(const ImageSlice& slice, const Common::Matrix2D& mtx, const PixelBox& box,
                                         const SamplingRules& rules)
    : m_slice(IsUpright(mtx) ? slice : Transpose(slice)),
      m_columns(IsUpright(mtx) ? mtx.m_a : mtx.m_c, mtx.m_h, m_slice.width, box.x1, box.x2, rules),
      m_rows(IsUpright(mtx) ? mtx.m_d : mtx.m_b, mtx.m_v, m_slice.rows, box.y1, box.y2, rules) {}

ImageSlice SimpleScaledSampler::Transpose(const ImageSlice& slice) {
    const size_t stride = static_cast<size_t>(slice.rows) * slice.channels;
    m_transposed.Allocate(stride * slice.width);
    const ImageSlice transposed{m_transposed.GetData(), stride, slice.rows, slice.width, slice.channels};
    Common::WithConstant<1, 3, 4>(slice.channels, [&](auto channels) { TransposePixels(slice, channels, transposed); });
    return transposed;
}

/// A row of the image's width, of which the bytes from `begin` to `end` are those of device row `y`.
const uint8_t* SimpleScaledSampler::CombineRows(int y, size_t begin, size_t end, Scratch& scratch) const {
    const uint8_t* first = m_slice.Row(*m_rows.GetIndices(y));
    const uint16_t* weights = m_rows.GetWeights(y);
    // One image row has all the weight, so it is returned in place, uncopied. Callers may only
    // read the result.
    if (weights[0] == 1 << e_bits)
        return first;

    scratch.row.resize(std::max(scratch.row.size(), end));
    uint8_t* out = scratch.row.data();
    const int taps = m_rows.GetTapCount();
    if (taps == 2)
        AddFewRows<2>(first + begin, m_slice.stride, weights, end - begin, out + begin);
    else if (taps == 3)
        AddFewRows<3>(first + begin, m_slice.stride, weights, end - begin, out + begin);
    else
        AddManyRows(first + begin, m_slice.stride, {weights, weights + taps}, end - begin, out + begin, scratch.sums);
    return out;
}

void SimpleScaledSampler::Sample(int x, int y, int length, uint8_t* out, Scratch& scratch) const {
    const int32_t* indices = m_columns.GetIndices(x);
    // Indices fall from left to right in a mirrored image, hence the minmax. Indices 10 to 14 with
    // 2 taps and 3 channels need the bytes from 30 up to 48. `length` must be at least 1.
    const auto [left, right] = std::minmax(indices[0], indices[length - 1]);
    const size_t pixel_size = m_slice.channels;
    const uint8_t* row = CombineRows(y, left * pixel_size, (right + m_columns.GetTapCount()) * pixel_size, scratch);
    Common::WithConstant<1, 3, 4>(m_slice.channels, [&](auto channels) {
        Common::WithConstant<1, 2, 3>(m_columns.GetTapCount(), [&](auto taps) {
            CombineColumns(row, channels, taps, indices, m_columns.GetWeights(x), length, out);
        });
    });
}

}  // namespace vnx::PDF
