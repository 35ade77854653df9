#include "Filters/JBIG2/Bitmap.h"

#include <algorithm>

namespace vnx::Filters::JBIG2 {

Bitmap::Bitmap(int64_t width, int64_t height, Budget& budget, bool is_black) {
    budget.Spend(width, height);
    m_width = static_cast<int>(width);
    m_height = static_cast<int>(height);
    m_stride = (width + 7) / 8 + 1;
    m_bytes.resize(m_stride * height);
    if (!is_black)
        return;
    for (int y = 0; y < m_height; ++y)
        std::ranges::fill(Row(y), 0xFF);
    ClearPadding();
}

void Bitmap::ClearPadding() {
    for (int y = 0; y < m_height && m_width % 8 != 0; ++y)
        Row(y).back() &= 0xFF00 >> m_width % 8;
}

template <class Function>
void Bitmap::CombineWith(const Bitmap& source, int64_t x, int64_t y, Function function) {
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + source.m_width, m_width);
    const int64_t top = std::max<int64_t>(y, 0), bottom = std::min<int64_t>(y + source.m_height, m_height);
    if (left >= right)
        return;
    const int64_t first = left / 8, last = (right - 1) / 8;
    const unsigned first_mask = 0xFF >> left % 8, last_mask = 0xFF00 >> ((right - 1) % 8 + 1);

    // Each byte of ours takes the end of one byte of the source and the start of the next.
    const int64_t source_byte = (8 * first - x) >> 3;  // -1 when the source starts inside our first byte
    const int shift = 8 - static_cast<int>(-x & 7);
    for (int64_t row = top; row < bottom; ++row) {
        const uint8_t* in = source.Row(static_cast<int>(row - y)).data() + (source_byte + 1);
        uint8_t* const out = Row(static_cast<int>(row)).data();
        unsigned window = source_byte < 0 ? 0 : in[-1];
        for (int64_t i = first; i <= last; ++i) {
            window = window << 8 | *in++;
            const unsigned mask = (i == first ? first_mask : 0xFF) & (i == last ? last_mask : 0xFF);
            out[i] = static_cast<uint8_t>((out[i] & ~mask) | (function(out[i], window >> shift) & mask));
        }
    }
}

void Bitmap::Combine(const Bitmap& source, int64_t x, int64_t y, Operator op, Budget& budget) {
    budget.Spend(std::min(source.m_width, m_width) / 8, std::min(source.m_height, m_height));
    switch (op) {
        case e_or:
            return CombineWith(source, x, y, [](unsigned ours, unsigned theirs) { return ours | theirs; });
        case e_and:
            return CombineWith(source, x, y, [](unsigned ours, unsigned theirs) { return ours & theirs; });
        case e_xor:
            return CombineWith(source, x, y, [](unsigned ours, unsigned theirs) { return ours ^ theirs; });
        case e_xnor:
            return CombineWith(source, x, y, [](unsigned ours, unsigned theirs) { return ~(ours ^ theirs); });
        case e_replace:
            return CombineWith(source, x, y, [](unsigned, unsigned theirs) { return theirs; });
    }
    VNX_THROW(e_damaged);
}

Bitmap Bitmap::Slice(int64_t x, int64_t y, int64_t width, int64_t height, Budget& budget) const {
    Bitmap slice(width, height, budget);
    slice.Combine(*this, -x, -y, e_replace, budget);
    return slice;
}

}  // namespace vnx::Filters::JBIG2
