#pragma once

#include "PDF/Image/Levels/ImageSlice.h"

// Make the pixels of a mip level from finer ones. A last row or column without a neighbour counts twice.
namespace vnx::PDF {

/// Writes the averages of 2 x 2 pixels to `target`, which may be where `source` is. Returns what it wrote.
ImageSlice HalveRows(const ImageSlice& source, uint8_t* target, size_t target_stride);

/// `ReduceBits` goes no further in one step.
constexpr int e_max_bit_level = 3;

/// `bits` has one bit for each pixel, and its padding may be changed. Writes one byte for each pixel of the level: the
/// share of set bits in its square. Rows of `target` need room for whole bytes of `bits`.
ImageSlice ReduceBits(const ImageSlice& bits, int level, uint8_t* target, size_t target_stride);

}  // namespace vnx::PDF
