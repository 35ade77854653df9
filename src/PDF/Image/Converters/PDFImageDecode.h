#pragma once

#include <memory>
#include <vector>

#include "Filters/BufFilter.h"
#include "PDF/Image/Converters/SampleRows.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// Applies a Decode array to samples and keeps their depth and the padding of the rows. Of a result that doesn't fit
/// the depth, the low bits remain. Without a Decode array there is no data.
class PDFImageDecode final : public Filters::BufFilter {
public:
    PDFImageDecode(std::unique_ptr<Filters::Filter> source, int width, int components, int bits_per_sample,
                   SDF::Obj* decode);

    const char* GetName() const override { return ""; }
    void Flush() override;

protected:
    size_t Process() override;

private:
    SampleRows m_rows;
    std::vector<double> m_decode;  // two numbers for each component
};

}  // namespace vnx::PDF
