#pragma once

#include "Filters/JBIG2/Segment.h"

namespace vnx::Filters::JBIG2 {

/// 6.4: draws symbols in strips. S runs along a strip, T across it.
/// It starts out as a symbol dictionary needs it, to make one symbol of others.
struct TextCoding {
    /// `symbol_count`: as many as there can come to be.
    TextCoding(Body& body, const Bitmaps& symbols, uint64_t symbol_count, RefinementCoding& refinement);

    void Decode(uint64_t instance_count, Bitmap& bitmap);

    const Bitmap& ReadSymbol();
    /// Reads where the symbol lies, relative to (x, y), and the pixels that are predicted from it.
    void ReadRefinement(const Bitmap& symbol, int64_t x, int64_t y, Bitmap& bitmap);

    Body& body;
    const Bitmaps& symbols;
    RefinementCoding& refinement;

    bool refines = true;
    int strip_bits = 0;
    bool is_anchored_at_top = true, is_anchored_at_right = false;
    bool is_transposed = false;
    Operator op = e_or;
    int s_offset = 0;

    NumberKind first_s{&HuffmanTable::Standard(6)}, delta_s{&HuffmanTable::Standard(8)},
        delta_t{&HuffmanTable::Standard(11)};
    NumberKind t_in_strip, is_refined;
    NumberKind delta_width{&HuffmanTable::Standard(15)}, delta_height = delta_width, delta_x = delta_width,
                                                         delta_y = delta_width;
    NumberKind refinement_size{&HuffmanTable::Standard(1)};

    int id_bits;
    Contexts id_contexts;
    std::optional<HuffmanTable> id_table;  ///< without it, Huffman coding has plain bits

private:
    /// Returns the extent of the symbol along the strip.
    int64_t DrawInstance(int64_t s, int64_t t, Bitmap& bitmap);
};

}  // namespace vnx::Filters::JBIG2
