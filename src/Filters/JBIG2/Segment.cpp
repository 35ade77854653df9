/*
 * Gives the decoders of segments what they share: the bitmaps and tables of the segments referred
 * to, and numbers read alike from Huffman and arithmetic coding.
 */
#include "Filters/JBIG2/Segment.h"

#include <bit>

namespace vnx::Filters::JBIG2 {

Bitmaps Segment::CollectBitmaps() const {
    Bitmaps all;
    for (const Result* result : referred) {
        budget.Spend(128, static_cast<int64_t>(result->bitmaps.size()));
        all.insert(all.end(), result->bitmaps.begin(), result->bitmaps.end());
    }
    return all;
}

const HuffmanTable& Segment::ChooseTable(unsigned choice, std::initializer_list<int> standard) {
    if (choice < standard.size())
        return HuffmanTable::Standard(standard.begin()[choice]);
    // The position outlives the call, so two fields that both want such a table get successive
    // ones.
    while (next_table < referred.size())
        if (const auto& table = referred[next_table++]->table)
            return *table;
    VNX_THROW(e_damaged);
}

Body::Body(Segment& segment, bool is_huffman) : m_segment(segment) {
    // The arithmetic decoder starts where the input stands, so the header must have been read by
    // now.
    if (!is_huffman)
        m_arithmetic.emplace(segment.input.Rest());
}

std::optional<int64_t> Body::ReadOptional(NumberKind& kind) {
    const std::optional<int64_t> value =
        IsHuffman() ? kind.table->Decode(Input()) : m_arithmetic->DecodeNumber(kind.contexts);
    GetBudget().Spend(0, 0);  // with the bound below, this keeps all sums of numbers in range
    VNX_CHECK(!value || std::abs(*value) <= INT32_MAX, e_damaged);
    return value;
}

int64_t Body::Read(NumberKind& kind) {
    const std::optional<int64_t> value = ReadOptional(kind);
    VNX_CHECK(value, e_damaged);
    return *value;
}

// Five things take 3 bits, four take 2, and a single one takes none.
int IndexBits(uint64_t count) { return count > 1 ? std::bit_width(count - 1) : 0; }

}  // namespace vnx::Filters::JBIG2
