#pragma once

#include <vector>

#include "Filters/WritingFilter.h"

namespace vnx::Filters {

/// Writes each row of `columns` bytes as its difference from the row above. A last partial row is dropped.
class VNX_API PNGPredictorEncode : public WritingFilter {
public:
    PNGPredictorEncode(std::unique_ptr<Filter> destination, int columns);

    const char* GetName() const override { return "PNGPredictorEncode"; }

protected:
    void Encode(std::span<const uint8_t> data) override;

private:
    std::vector<uint8_t> m_above;
    std::vector<uint8_t> m_difference;
    size_t m_column = 0;
};

}  // namespace vnx::Filters
