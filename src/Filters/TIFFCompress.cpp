/*
 * Turns rows of raw pixels into TIFF images through libtiff. SetImageTags describes a page and has
 * to run before a RowWriter is made, which reads the compression, height and strip height back
 * from the tags. TIFFCompress writes a whole file with one image. TIFFSetupPage and then
 * TIFFWriteRows fill one page of a file that the caller has opened, and leave writing its
 * directory to the caller.
 */
#include "Filters/TIFFCompress.h"

#include <algorithm>
#include <string>
#include <vector>

#include "Common/Exception.h"
#include "Filters/LZWCompressor.h"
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
    // Entry i / 3 of table i % 3, as libtiff wants a table for each colour. The factor 257 spreads
    // 8 bits over 16, so that 255 becomes 65535 and 128 becomes 32896.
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
    // The default depends on the length of a row, so the tags for width, bits and samples have to
    // be set before.
    TIFFSetField(tif, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tif, 0));
    // Group 4 knows only one bit a pixel.
    TIFFSetField(tif, TIFFTAG_COMPRESSION,
                 bits_per_sample * layout.samples == 1 ? COMPRESSION_CCITTFAX4 : COMPRESSION_LZW);
    if (color_model == e_cmyk)
        TIFFSetField(tif, TIFFTAG_INKSET, INKSET_CMYK);
    // Comes after the bits per sample, from which libtiff takes how many entries to copy: 16 for 4
    // bits.
    if (color_model == e_palette)
        SetColorMap(tif, palette);
    // Says that the colours are already multiplied by alpha; the rows are written as they come.
    const uint16_t alpha = EXTRASAMPLE_ASSOCALPHA;
    if (layout.has_alpha)
        TIFFSetField(tif, TIFFTAG_EXTRASAMPLES, 1, &alpha);
}

/// Takes the rows of an image from above. LZW is ours: that of the library takes longer than drawing a page.
class RowWriter {
public:
    explicit RowWriter(TIFF* tif) : mp_tiff(tif), m_row_length(TIFFScanlineSize64(tif)) {
        uint16_t compression = 0;
        TIFFGetField(tif, TIFFTAG_COMPRESSION, &compression);
        TIFFGetField(tif, TIFFTAG_IMAGELENGTH, &m_height);
        // Stays 0 for other compressions, which tells Write to leave the rows to the library.
        if (compression == COMPRESSION_LZW)
            TIFFGetField(tif, TIFFTAG_ROWSPERSTRIP, &m_strip_height);
    }

    /// The library may change the row.
    void Write(uint8_t* row) {
        const uint32_t y = m_next_row++;
        if (m_strip_height == 0) {
            VNX_CHECK(TIFFWriteScanline(mp_tiff, row, y, 0) == 1, e_failure);
            return;
        }
        m_strip.insert(m_strip.end(), row, row + m_row_length);
        // The last strip may be shorter: 25 rows in strips of 10 go out after rows 10, 20 and 25.
        if (m_next_row % m_strip_height > 0 && m_next_row < m_height)
            return;
        const std::span<const uint8_t> data = m_compressor.Compress(m_strip);
        // Here y is the last row of the strip, so row 19 gives strip 1. The data is compressed
        // already and bypasses the library's encoder.
        VNX_CHECK(TIFFWriteRawStrip(mp_tiff, y / m_strip_height, const_cast<uint8_t*>(data.data()), data.size()) >= 0,
                  e_failure);
        m_strip.clear();
    }

private:
    TIFF* mp_tiff;
    size_t m_row_length;
    uint32_t m_height = 0, m_strip_height = 0, m_next_row = 0;
    std::vector<uint8_t> m_strip;
    LZWCompressor m_compressor;
};

}  // namespace

void TIFFCompress(FilterWriter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                  uint32_t color_model, uint32_t bits_per_sample, const uint8_t* palette, double dpi) {
    // The library writes to the filter behind this writer, so what the writer still holds has to
    // go first.
    out.CleanUp();
    // Measured before compression, with half the limit as reserve because LZW can make noisy data
    // longer.
    const bool may_outgrow = uint64_t{height} * std::max(row_bytes, 0) > TIFFFile::max_classic_size / 2;
    const TIFFFile file(*out.GetAttachedFilter(), may_outgrow ? TIFFFile::e_big : TIFFFile::e_classic);
    TIFF* const tif = file.Get();
    // Comes before the check for null, so that an exception of the filter wins over the general
    // message.
    file.CheckFilter();
    VNX_CHECK(tif, "TIFFCompress: Failed to open the image.");

    SetImageTags(tif, width, height, color_model, bits_per_sample, palette, dpi);
    // Fax images have 0 for white. The tag is reversed here and the bits in the loop, 0xFF
    // becoming 0x00, so the picture stays the same.
    const bool is_fax = color_model == e_gray && bits_per_sample == 1;
    if (is_fax)
        TIFFSetField(tif, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);

    const size_t stride = std::max(row_bytes, 0);
    // RowWriter takes a full scanline from it, even when the stride is shorter.
    std::vector<uint8_t> row(std::max<size_t>(stride, TIFFScanlineSize64(tif)));
    VNX_CHECK(!row.empty(), e_failure);
    try {
        RowWriter writer(tif);
        for (uint32_t y = 0; y < height; ++y) {
            // Rows that the input no longer fills become zeros, which also clears what the last
            // pass left behind.
            std::fill(row.begin() + in.Read(row.data(), stride), row.end(), 0);
            if (is_fax)
                std::ranges::transform(row, row.begin(), [](uint8_t byte) { return ~byte; });
            writer.Write(row.data());
        }
        VNX_CHECK(TIFFWriteDirectory(tif), e_failure);
    } catch (...) {
        file.CheckFilter();  // knows better what went wrong
        throw;
    }
    // The library may carry on after a failed callback and report success.
    file.CheckFilter();
    // The library jumps back to fill in offsets, so the filter need not stand at the end by now.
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
    // Counts from row 0, so one call has to bring all rows of the page; a last short strip goes
    // out only when the image height is reached.
    RowWriter writer(tif);
    for (uint32_t y = 0; y < rows; ++y)
        writer.Write(buffer + y * stride);
}

}  // namespace vnx::Filters::TIF
