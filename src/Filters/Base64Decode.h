#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Passes over white space. The data ends at the padding, or at the first character that isn't of the alphabet.
class VNX_API Base64Decode : public ReadingFilter {
public:
    explicit Base64Decode(std::unique_ptr<Filter> source) : ReadingFilter(std::move(source)) {}

    const char* GetName() const override { return "Base64Decode"; }

protected:
    size_t Process() override;

private:
    int NextDigit();

    uint32_t m_bits = 0;  // the last of them are those not yet delivered
    int m_bit_count = 0;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
