#pragma once

#include <memory>

#include "Filters/BufFilter.h"
#include "PDF/Image/Converters/SampleRows.h"

namespace vnx::PDF {

/// Gives each sample of 1, 2, 4, 8 or 16 bits one byte and drops the padding of the rows; of 16 bits the high byte
/// stays. Samples of any other depth give no data.
class ImageByteNormalizer final : public Filters::BufFilter {
public:
    /// With `scale`, the largest sample becomes 255; without, samples of fewer than 8 bits keep their value.
    ImageByteNormalizer(std::unique_ptr<Filters::Filter> source, int width, int components, int bits_per_sample,
                        bool scale);

    const char* GetName() const override { return "ImageByteNormalizer"; }
    void Flush() override;

protected:
    size_t Process() override;

private:
    SampleRows m_rows;
    bool m_scale;
};

}  // namespace vnx::PDF
