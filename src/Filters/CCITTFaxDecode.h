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
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
