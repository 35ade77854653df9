#include "Filters/TIFFCompress.h"

#include <algorithm>
#include <string>
#include <vector>

#include "Common/Exception.h"
#include "Filters/TIFFFile.h"

namespace vnx::Filters::TIF {
namespace {

constexpr const char* e_failure = "TIFFCompress: An error occurred while compressing the image";

/// By ColorModel.
constexpr struct {
    uint16_t samples, photometric;
    bool has_alpha;
} layouts[] = {
    {1, PHOTOMETRIC_MINISBLACK, false},
    {2, PHOTOMETRIC_MINISBLACK, true },
    {3, PHOTOMETRIC_RGB,        false},
    {4, PHOTOMETRIC_RGB,        true },
    {4, PHOTOMETRIC_SEPARATED,  false},
    {1, PHOTOMETRIC_PALETTE,    false},
};

void SetColorMap(TIFF* tif, const uint8_t* palette) {
    uint16_t map[3][256];
    for (size_t i = 0; i < 3 * 256; ++i)
        map[i % 3][i / 3] = palette[i] * 257;
    TIFFSetField(tif, TIFFTAG_COLORMAP, map[0], map[1], map[2]);
}

void SetImageTags(TIFF* tif, uint32_t width, uint32_t height, uint32_t color_model, uint32_t bits_per_sample,
                  const uint8_t* palette, double dpi) {
    VNX_CHECK(color_model < std::size(layouts) && width > 0 && height > 0, e_failure);
    VNX_CHECK(color_model != e_palette || (palette && bits_per_sample <= 8), e_failure);
    const auto& layout = layouts[color_model];
    TIFFSetField(tif, TIFFTAG_RESOLUTIONUNIT, dpi > 0 ? RESUNIT_INCH : RESUNIT_NONE);
    TIFFSetField(tif, TIFFTAG_XRESOLUTION, dpi > 0 ? dpi : 0.0);
    TIFFSetField(tif, TIFFTAG_YRESOLUTION, dpi > 0 ? dpi : 0.0);
    TIFFSetField(tif, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tif, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tif, TIFFTAG_BITSPERSAMPLE, bits_per_sample);
    TIFFSetField(tif, TIFFTAG_SAMPLESPERPIXEL, layout.samples);
    TIFFSetField(tif, TIFFTAG_PHOTOMETRIC, layout.photometric);
    TIFFSetField(tif, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    TIFFSetField(tif, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tif, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tif, 0));
    // Group 4 knows only one bit a pixel.
    TIFFSetField(tif, TIFFTAG_COMPRESSION,
                 bits_per_sample * layout.samples == 1 ? COMPRESSION_CCITTFAX4 : COMPRESSION_LZW);
    if (color_model == e_cmyk)
        TIFFSetField(tif, TIFFTAG_INKSET, INKSET_CMYK);
    if (color_model == e_palette)
        SetColorMap(tif, palette);
}

}  // namespace

void TIFFCompress(FilterWriter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                  uint32_t color_model, uint32_t bits_per_sample, const uint8_t* palette, double dpi) {
    out.CleanUp();
    const TIFFFile file(*out.GetAttachedFilter());
    TIFF* const tif = file.Get();
    file.CheckFilter();
    VNX_CHECK(tif, "TIFFCompress: Failed to open the image.");

    SetImageTags(tif, width, height, color_model, bits_per_sample, palette, dpi);
    const uint16_t alpha = EXTRASAMPLE_ASSOCALPHA;
    if (layouts[color_model].has_alpha)
        TIFFSetField(tif, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    const bool is_fax = color_model == e_gray && bits_per_sample == 1;
    if (is_fax)
        TIFFSetField(tif, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);

    const size_t stride = std::max(row_bytes, 0);
    std::vector<uint8_t> row(std::max<size_t>(stride, TIFFScanlineSize64(tif)));
    bool is_written = !row.empty();
    for (uint32_t y = 0; y < height && is_written; ++y) {
        std::fill(row.begin() + in.Read(row.data(), stride), row.end(), 0);
        if (is_fax)
            std::ranges::transform(row, row.begin(), [](uint8_t byte) { return ~byte; });
        is_written = TIFFWriteScanline(tif, row.data(), y, 0) == 1;
    }
    is_written = is_written && TIFFWriteDirectory(tif);
    file.CheckFilter();
    VNX_CHECK(is_written, e_failure);
    out.Seek(0, Filter::e_end);
    out.FlushAll();
}

void TIFFSetupPage(tiff* tif, int page, int page_count, uint32_t width, uint32_t height, uint32_t color_model,
                   uint32_t bits_per_sample, const uint8_t* palette, double dpi) {
    SetImageTags(tif, width, height, color_model, bits_per_sample, palette, dpi);
    TIFFSetField(tif, TIFFTAG_PAGENAME, ("Page " + std::to_string(page)).c_str());
    TIFFSetField(tif, TIFFTAG_SUBFILETYPE, FILETYPE_PAGE);
    TIFFSetField(tif, TIFFTAG_PAGENUMBER, page, page_count);
}

void TIFFWriteRows(tiff* tif, uint8_t* buffer, uint32_t rows, ptrdiff_t stride) {
    for (uint32_t y = 0; y < rows; ++y)
        VNX_CHECK(TIFFWriteScanline(tif, buffer + y * stride, y, 0) == 1, e_failure);
}

}  // namespace vnx::Filters::TIF
