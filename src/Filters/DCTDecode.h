#pragma once

#include "Filters/ReadingFilter.h"
#include "Filters/ReducibleImage.h"

namespace vnx::Filters {

class JPEGDecompressor;

/// Decodes JPEG data to rows of 8-bit gray, RGB or CMYK. Data that is cut short still gives every row.
class VNX_API DCTDecode : public ReadingFilter, public ReducibleImage {
public:
    /// `color_transform`: the ColorTransform entry, or -1 when there is none.
    /// `height`: that of the image, or 0. It counts only where the data states an impossible one.
    explicit DCTDecode(std::unique_ptr<Filter> source, int color_transform = -1, int height = 0);
    ~DCTDecode() override;

    const char* GetName() const override { return "DCTDecode"; }
    int Reduce(int width, int height, int levels) override;
    /// Whether the data, taken for a file, shows the same colours: browsers know no ColorTransform, and heed a JFIF
    /// marker before an Adobe marker. Ask before reading.
    bool HasFileColors();

protected:
    size_t Process() override;

private:
    void ReadHeader();
    void Initialize();

    std::unique_ptr<JPEGDecompressor> mp_decompressor;  // only while rows are being read
    int m_color_transform;
    int m_height;
    bool m_is_started = false;
    bool m_is_finished = false;
    bool m_has_reported_damage = false;
};

}  // namespace vnx::Filters
