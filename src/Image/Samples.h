#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vnx::Img {

/// Rows from the top, each starting on a byte; samples with their most significant bit first.
struct SampleLayout {
    size_t width = 0;
    size_t height = 0;
    size_t bpc = 0;  ///< bits of a sample
    size_t spp = 0;  ///< samples of a pixel

    // These throw for sizes beyond the limits.
    size_t GetRowSize() const;
    size_t GetSize() const;
};

// Except for NormalizeTo8Bits, these work on samples of 1, 2, 4, 8 or 16 bits.

/// Of every pixel, the samples with the given indices. Throws when there are fewer bytes than the layout needs.
std::vector<uint8_t> PickSamples(std::span<const uint8_t> samples, const SampleLayout& layout,
                                 std::span<const size_t> indices);

/// Takes `extra_count` samples out of every pixel and returns them: the last ones, or with `keep_last` those
/// before the last one.
std::vector<uint8_t> SeparateES(std::vector<uint8_t>& samples, SampleLayout& layout, size_t extra_count,
                                bool keep_last = false);

/// Reverses the bytes of every sample of `bpc` bits, a multiple of 8.
void SwapSampleBytes(std::span<uint8_t> samples, size_t bpc);

/// Gives each sample of 1 to 32 bits one byte that holds its high bits. Indices keep their value instead.
void NormalizeTo8Bits(std::vector<uint8_t>& samples, SampleLayout& layout, bool are_indices = false);

/// The last sample of a pixel is its alpha. Where that is 0, the others become as large as they can be.
void Unpremultiply(std::span<uint8_t> samples, const SampleLayout& layout);

/// All but the alpha, which is the last sample of a pixel.
void InvertSamples(std::span<uint8_t> samples, const SampleLayout& layout, bool has_alpha);

}  // namespace vnx::Img
