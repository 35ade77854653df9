#pragma once

#include "Filters/BufFilter.h"

namespace vnx::PDF {

/// Delivers the rows of a caller's buffer without what lies between them, and without a copy.
class StrideFilter : public Filters::BufFilter {
public:
    /// A negative stride leads upward from the first row.
    StrideFilter(const uint8_t* first_row, size_t row_bytes, ptrdiff_t stride, size_t rows)
        : BufFilter(nullptr, 0, true),
          mp_first_row(first_row),
          m_row_bytes(row_bytes),
          m_stride(stride),
          m_rows(rows) {}

    const char* GetName() const override { return "StrideFilter"; }

protected:
    size_t Process() override {
        if (m_next_row == m_rows)
            return 0;
        UseBuffer({const_cast<uint8_t*>(mp_first_row) + static_cast<ptrdiff_t>(m_next_row++) * m_stride, m_row_bytes});
        return m_row_bytes;
    }

private:
    const uint8_t* mp_first_row;
    size_t m_row_bytes;
    ptrdiff_t m_stride;
    size_t m_rows;
    size_t m_next_row = 0;
};

}  // namespace vnx::PDF
