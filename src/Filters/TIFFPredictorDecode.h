#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Undoes predictor 2, horizontal differencing. It delivers whole rows only.
class VNX_API TIFFPredictorDecode : public ReadingFilter {
public:
    TIFFPredictorDecode(std::unique_ptr<Filter> source, int columns, int colors, int bpc);

    const char* GetName() const override { return "TIFFPredictorDecode"; }

protected:
    size_t Process() override;

private:
    void AccumulatePacked();

    size_t m_columns;
    size_t m_colors;
    int m_bpc;
};

}  // namespace vnx::Filters
