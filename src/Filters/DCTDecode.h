#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Decodes JPEG data to rows of 8-bit gray, RGB or CMYK. Data that is cut short still gives every row.
class VNX_API DCTDecode : public ReadingFilter {
public:
    /// `color_transform`: the ColorTransform entry, or -1 when there is none.
    explicit DCTDecode(std::unique_ptr<Filter> source, int color_transform = -1);
    ~DCTDecode() override;

    const char* GetName() const override { return "DCTDecode"; }

protected:
    size_t Process() override;

private:
    class Decompressor;

    std::unique_ptr<Decompressor> mp_decompressor;
};

}  // namespace vnx::Filters
