#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Filters/JBIG2/BilevelImage.h"

namespace vnx::Filters {

/// The adaptive coder of ITU-T T.88 (annex E), with its ways to code numbers (annex A) and bitmaps (6.2).
class ArithmeticEncoder {
public:
    /// What has been learnt about one kind of decision. It starts as 0.
    using Context = uint8_t;
    /// The same for one kind of number.
    using NumberContexts = std::array<Context, 512>;

    /// Where `EncodeBitmap` has the adaptive pixels of template 0, as a segment's header states it.
    static constexpr int8_t e_adaptive_pixels[] = {3, -1, -3, -1, 2, -2, -2, -2};

    void EncodeNumber(NumberContexts& contexts, int32_t value);
    /// Ends a list of numbers.
    void EncodeOutOfBand(NumberContexts& contexts) { EncodeMagnitude(contexts, true, 0); }
    /// `contexts` has `1 << width` entries.
    void EncodeSymbolID(std::vector<Context>& contexts, int width, uint32_t id);
    /// The bitmaps of one encoder share what is learnt.
    void EncodeBitmap(const BilevelImage& bitmap);

    std::vector<uint8_t> Finish();

private:
    void Encode(Context& context, int bit);
    void EncodeMagnitude(NumberContexts& contexts, bool is_negative, uint32_t magnitude);
    void PutByte();

    uint32_t m_interval = 0x8000, m_code = 0;
    int m_free_bits = 12;
    std::vector<uint8_t> m_bytes = {0};  ///< The first is no output: it is only there to be looked back at.
    std::vector<Context> m_pixel_contexts;
};

}  // namespace vnx::Filters
