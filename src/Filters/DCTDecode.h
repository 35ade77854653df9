#pragma once

#include "Filters/ReadingFilter.h"
#include "Filters/ReducibleImage.h"

namespace vnx::Filters {

class JPEGDecompressor;

/// Decodes JPEG data to rows of 8-bit gray, RGB or CMYK. Data that is cut short still gives every row.
class VNX_API DCTDecode : public ReadingFilter, public ReducibleImage {
public:
    /// `color_transform`: the ColorTransform entry, or -1 when there is none.
    explicit DCTDecode(std::unique_ptr<Filter> source, int color_transform = -1);
    ~DCTDecode() override;

    const char* GetName() const override { return "DCTDecode"; }
    int Reduce(int width, int height, int levels) override;

protected:
    size_t Process() override;

private:
    void ReadHeader();
    void Initialize();

    std::unique_ptr<JPEGDecompressor> mp_decompressor;  // only while rows are being read
    int m_color_transform;
    bool m_is_started = false;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
