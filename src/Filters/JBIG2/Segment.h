#pragma once

#include <initializer_list>
#include <memory>

#include "Filters/JBIG2/GenericRegion.h"
#include "Filters/JBIG2/HuffmanTable.h"

namespace vnx::Filters::JBIG2 {

using Bitmaps = std::vector<std::shared_ptr<const Bitmap>>;

/// What a segment leaves to those that refer to it.
struct Result {
    Bitmaps bitmaps;  ///< symbols, patterns or a region
    std::optional<HuffmanTable> table;
    Contexts generic_contexts, refinement_contexts;
};

/// What it takes to decode one segment.
struct Segment {
    /// Those of all the segments that it refers to.
    Bitmaps CollectBitmaps() const;

    /// `choice` is an index into the numbers of the standard tables; beyond them, it means the next table among
    /// the segments referred to.
    const HuffmanTable& ChooseTable(unsigned choice, std::initializer_list<int> standard);

    BitInput input;
    std::vector<const Result*> referred;
    Budget& budget;
    size_t next_table = 0;
};

/// One kind of number in a segment.
struct NumberKind {
    const HuffmanTable* table = nullptr;  ///< only with Huffman coding
    NumberContexts contexts{};
};

/// The body of a symbol dictionary or a text region, which has either Huffman or arithmetic coding throughout.
class Body {
public:
    Body(Segment& segment, bool is_huffman);

    bool IsHuffman() const { return !m_arithmetic; }
    BitInput& Input() { return m_segment.input; }
    ArithmeticDecoder& Arithmetic() { return *m_arithmetic; }
    Budget& GetBudget() { return m_segment.budget; }

    /// None at the end of a list.
    std::optional<int64_t> ReadOptional(NumberKind& kind);
    int64_t Read(NumberKind& kind);
    /// With Huffman coding, this is so many plain bits.
    int64_t ReadSmall(NumberKind& kind, int bits) { return IsHuffman() ? Input().Read(bits) : Read(kind); }

private:
    Segment& m_segment;
    std::optional<ArithmeticDecoder> m_arithmetic;
};

/// The bits that it takes to number so many things.
int IndexBits(uint64_t count);

// The input stands behind the fields that all regions have.
Bitmap DecodeTextRegion(Segment& segment, int64_t width, int64_t height);
Bitmap DecodeHalftoneRegion(Segment& segment, int64_t width, int64_t height);

Result DecodeSymbolDictionary(Segment& segment);
Result DecodePatternDictionary(Segment& segment);

}  // namespace vnx::Filters::JBIG2
