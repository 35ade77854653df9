#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Undoes the predictors 10 to 15: each row names its own. A short last row is delivered as far as it goes.
class VNX_API PNGPredictorDecode : public ReadingFilter {
public:
    PNGPredictorDecode(std::unique_ptr<Filter> source, int columns, int colors, int bpc);

    const char* GetName() const override { return "PNGPredictorDecode"; }

protected:
    size_t Process() override;

private:
    size_t m_row_length;
    size_t m_pixel_size;
    std::vector<uint8_t> m_rows;  // the last row of the previous window, then the window
    size_t m_delivered = 0;
};

}  // namespace vnx::Filters
