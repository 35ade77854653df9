#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Decodes Group 3 and Group 4 fax data, a row at a time.
class VNX_API CCITTFaxDecode : public ReadingFilter {
public:
    /// The arguments are the entries of DecodeParms. `rows`: 0 when unknown.
    explicit CCITTFaxDecode(std::unique_ptr<Filter> source, int k = 0, bool end_of_line = false,
                            bool encoded_byte_align = false, int columns = 1728, int rows = 0, bool end_of_block = true,
                            bool black_is_1 = false, int damaged_rows_before_error = 0);

    const char* GetName() const override { return "CCITTFaxDecode"; }

protected:
    size_t Process() override;

private:
    enum RowEnd { e_row_complete, e_invalid_code, e_early_end_of_line };

    bool StartRow();
    RowEnd DecodeOneDimensional();
    RowEnd DecodeTwoDimensional();
    RowEnd DecodeRun(bool is_black);
    bool IsBlack() const { return m_change_count % 2; }
    void AddChange(int position);
    void HandleDamage(RowEnd end);
    void PaintRow();

    uint32_t PeekBits(int count);
    void DropBits(int count);
    void Refill(int count);
    bool HasBits();
    bool SkipEndOfLine();
    void ReturnUnusedBytes();

    const int m_k;
    const int m_columns;
    const int m_rows;
    const bool m_is_byte_aligned;
    const bool m_has_end_of_block;
    const bool m_is_black_1;
    bool m_has_end_of_line;
    int m_tolerated_rows;

    /// Where the colour changes, from white to black first. Neither list is ever resized.
    std::vector<int> m_changes;
    std::vector<int> m_reference;
    size_t m_change_count = 0;
    int m_position = 0;
    int64_t m_row = 0;
    bool m_is_two_dimensional;

    uint64_t m_bits = 0;  // the next one is the highest; zeros follow the last
    int m_bit_count = 0;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
