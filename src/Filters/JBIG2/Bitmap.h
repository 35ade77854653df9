#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Filters/JBIG2/Budget.h"

namespace vnx::Filters::JBIG2 {

/// The format's own numbers.
enum Operator { e_or, e_and, e_xor, e_xnor, e_replace };

/// A bit for each pixel, the leftmost in the high bit of a byte; 1 is black.
class Bitmap {
public:
    Bitmap() = default;
    Bitmap(int64_t width, int64_t height, Budget& budget, bool is_black = false);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }

    /// The bits behind a row's last pixel must stay 0, and the byte behind it, which may be read, is 0.
    std::span<uint8_t> Row(int y) { return {m_bytes.data() + y * m_stride, m_stride - 1}; }
    std::span<const uint8_t> Row(int y) const { return {m_bytes.data() + y * m_stride, m_stride - 1}; }
    /// For those who fill rows with whole bytes.
    void ClearPadding();

    /// White outside the bitmap.
    unsigned Get(int64_t x, int64_t y) const {
        const bool is_inside = static_cast<uint64_t>(x) < static_cast<uint64_t>(m_width) &&
                               static_cast<uint64_t>(y) < static_cast<uint64_t>(m_height);
        return is_inside ? m_bytes[y * m_stride + (x >> 3)] >> (~x & 7) & 1 : 0;
    }
    void SetBlack(int x, int y) { m_bytes[y * m_stride + (x >> 3)] |= 0x80 >> (x & 7); }

    /// Draws `source` with its top left pixel at (x, y), as far as it lies inside.
    void Combine(const Bitmap& source, int64_t x, int64_t y, Operator op, Budget& budget);
    Bitmap Slice(int64_t x, int64_t y, int64_t width, int64_t height, Budget& budget) const;

private:
    template <class Function>
    void CombineWith(const Bitmap& source, int64_t x, int64_t y, Function function);

    int m_width = 0;
    int m_height = 0;
    size_t m_stride = 1;
    std::vector<uint8_t> m_bytes;
};

}  // namespace vnx::Filters::JBIG2
