#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// A code that can't be valid ends the data.
class VNX_API LZWDecode : public ReadingFilter {
public:
    explicit LZWDecode(std::unique_ptr<Filter> source, int early_change = 1);

    const char* GetName() const override { return "LZWDecode"; }

protected:
    size_t Process() override;

private:
    static constexpr int e_table_size = 4097;

    /// The string of the code `prefix`, and one byte more.
    struct Entry {
        uint16_t prefix, length;
        uint8_t first, last;
    };

    int ReadCode();
    void ResetTable();
    void AddEntry(uint8_t last);

    Entry m_table[e_table_size];
    int m_early_change;
    int m_next_code = 0;
    int m_code_width = 0;
    int m_previous_code = -1;  // -1 after a reset
    uint32_t m_bits = 0;
    int m_bit_count = 0;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
