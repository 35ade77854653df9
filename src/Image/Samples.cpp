#include "Image/Samples.h"

#include <algorithm>
#include <numeric>

#include "Common/PackedSamples.h"
#include "Filters/BitStream.h"
#include "Filters/MemoryFilter.h"
#include "Filters/RowSize.h"

namespace vnx::Img {
namespace {

using Common::ReadSampleBits;
using Common::WriteSampleBits;

void CheckSize(std::span<const uint8_t> samples, const SampleLayout& layout) {
    VNX_CHECK(samples.size() >= layout.GetSize(), "The image is invalid because it does not contain enough data.");
}

/// Calls `visit(row, position)` with the bit position of each pixel in its row.
template <class Visit>
void ForEachPixel(std::span<uint8_t> samples, const SampleLayout& layout, Visit visit) {
    CheckSize(samples, layout);
    const size_t row_size = layout.GetRowSize();
    for (size_t y = 0; y < layout.height; ++y)
        for (size_t x = 0; x < layout.width; ++x)
            visit(&samples[y * row_size], x * layout.spp * layout.bpc);
}

void PickFromRow(const uint8_t* row, const SampleLayout layout, std::span<const size_t> indices, uint8_t* out) {
    const size_t bits = layout.bpc;
    for (size_t k = 0; k < indices.size(); ++k) {
        const size_t from_step = layout.spp, to_step = indices.size(), index = indices[k];
        if (bits == 8) {
            for (size_t x = 0; x < layout.width; ++x)
                out[x * to_step + k] = row[x * from_step + index];
        } else {
            for (size_t x = 0; x < layout.width; ++x)
                WriteSampleBits(out, (x * to_step + k) * bits, bits,
                                ReadSampleBits(row, (x * from_step + index) * bits, bits));
        }
    }
}

}  // namespace

size_t SampleLayout::GetRowSize() const { return Filters::RowSize(width, spp, bpc); }

size_t SampleLayout::GetSize() const { return Filters::ImageSize(GetRowSize(), height); }

std::vector<uint8_t> PickSamples(std::span<const uint8_t> samples, const SampleLayout& layout,
                                 std::span<const size_t> indices) {
    CheckSize(samples, layout);
    const SampleLayout result{layout.width, layout.height, layout.bpc, indices.size()};
    const size_t from_size = layout.GetRowSize(), to_size = result.GetRowSize();
    std::vector<uint8_t> picked(result.GetSize());
    for (size_t y = 0; y < layout.height; ++y)
        PickFromRow(&samples[y * from_size], layout, indices, &picked[y * to_size]);
    return picked;
}

std::vector<uint8_t> SeparateES(std::vector<uint8_t>& samples, SampleLayout& layout, size_t extra_count,
                                bool keep_last) {
    VNX_CHECK(extra_count > 0 && extra_count < layout.spp, "Bad params");
    std::vector<size_t> kept(layout.spp);
    std::iota(kept.begin(), kept.end(), 0);
    const auto extra_end = kept.end() - keep_last, extra_begin = extra_end - extra_count;
    std::vector<uint8_t> extra = PickSamples(samples, layout, {extra_begin, extra_end});

    kept.erase(extra_begin, extra_end);
    samples = PickSamples(samples, layout, kept);
    layout.spp = kept.size();
    return extra;
}

void SwapSampleBytes(std::span<uint8_t> samples, size_t bpc) {
    for (size_t i = 0, size = bpc / 8; size > 1 && i + size <= samples.size(); i += size)
        std::ranges::reverse(samples.subspan(i, size));
}

void NormalizeTo8Bits(std::vector<uint8_t>& samples, SampleLayout& layout, bool are_indices) {
    CheckSize(samples, layout);
    const SampleLayout result{layout.width, layout.height, 8, layout.spp};
    std::vector<uint8_t> bytes(result.GetSize());
    Filters::MemoryFilter input(samples);
    Filters::BitStreamReader reader(input, static_cast<int>(layout.bpc));
    const size_t row_size = result.GetRowSize();
    for (size_t y = 0; y < layout.height; ++y, reader.SkipToNextByte())
        for (uint8_t& byte : std::span(bytes).subspan(y * row_size, row_size))
            byte = static_cast<uint8_t>(uint64_t{reader.GetSample()} << 8 >> (are_indices ? 8 : layout.bpc));
    samples = std::move(bytes);
    layout = result;
}

void Unpremultiply(std::span<uint8_t> samples, const SampleLayout& layout) {
    const size_t bits = layout.bpc, color_bits = (layout.spp - 1) * bits;
    const uint32_t largest = (1 << bits) - 1;
    ForEachPixel(samples, layout, [&](uint8_t* row, size_t pixel) {
        const uint32_t alpha = ReadSampleBits(row, pixel + color_bits, bits);
        for (size_t at = pixel; at < pixel + color_bits && alpha < largest; at += bits)
            WriteSampleBits(row, at, bits,
                            alpha == 0 ? largest : std::min(ReadSampleBits(row, at, bits) * largest / alpha, largest));
    });
}

void InvertSamples(std::span<uint8_t> samples, const SampleLayout& layout, bool has_alpha) {
    std::ranges::transform(samples, samples.begin(), [](uint8_t byte) { return ~byte; });
    if (!has_alpha)
        return;
    ForEachPixel(samples, layout, [&](uint8_t* row, size_t pixel) {
        const size_t alpha = pixel + (layout.spp - 1) * layout.bpc;
        WriteSampleBits(row, alpha, layout.bpc, ~ReadSampleBits(row, alpha, layout.bpc));
    });
}

}  // namespace vnx::Img
