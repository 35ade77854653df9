#pragma once

#include <cstdint>

#include "Common/Exception.h"

/// A decoder for ITU-T T.88, whose clauses the comments name. Damaged data throws.
namespace vnx::Filters::JBIG2 {

inline constexpr const char* e_damaged = "An error occurred while decoding JBIG2 stream";

/// The work that one image may cause, counted in pixels. Arithmetic coding makes up data without end, so a few
/// bytes could otherwise take any time and memory.
class Budget {
public:
    explicit Budget(uint64_t pixels) : m_left(pixels) {}

    /// For making or drawing a bitmap; even one without rows costs a row to work in.
    void Spend(int64_t width, int64_t height) {
        constexpr int64_t max_side = 1 << 28, row_cost = 8, fixed_cost = 256;
        VNX_CHECK(width >= 0 && width <= max_side && height >= 0 && height <= max_side, e_damaged);
        const uint64_t cost = (width + row_cost) * (height + 1) + fixed_cost;
        VNX_CHECK(cost <= m_left, e_damaged);
        m_left -= cost;
    }

private:
    uint64_t m_left;
};

}  // namespace vnx::Filters::JBIG2
