/*
 * Writes a PNG file from raw rows in a single pass. PNGCompress checks the format, writes the
 * header, palette and resolution chunks, then hands each row and the one above it to RowWriter.
 * That picks a predictor by row and gathers the results into bands, each of which is compressed
 * and goes out as an "IDAT" chunk. The bands form one zlib stream, so they must be compressed in
 * order and the last one must be marked as such.
 */
#include "Filters/PNGCompress.h"

#include <libdeflate.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <optional>
#include <utility>
#include <vector>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Filters/Deflater.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGPredictor.h"
#include "Filters/PixelDeflater.h"
#include "Filters/RowSize.h"

namespace vnx::Filters::PNG {
namespace {

using Common::ByteSpan;

constexpr const char* e_failure = "Error in PNG module";
/// Rows are compressed in bands that stay in the cache.
constexpr size_t e_band_size = 256 * 1024;
/// Below this, zlib takes no time worth saving.
constexpr size_t e_small_image = 16 * 1024;

/// By ColorModel.
constexpr struct Layout {
    uint8_t color_type, components, min_bits, max_bits;
} layouts[] = {
    {0, 1, 1, 16},
    {4, 2, 8, 16},
    {2, 3, 8, 16},
    {6, 4, 8, 16},
    {3, 1, 1, 8 }
};

void WriteChunk(FilterWriter& out, std::string_view type, ByteSpan data) {
    uint8_t length[4], check[4];
    Common::StoreBigEndian(length, data.size(), 4);
    // The checksum covers the type and the data, but not the length.
    const uint32_t type_crc = libdeflate_crc32(0, type.data(), type.size());
    // For a null pointer libdeflate returns its initial checksum and would drop that of the type,
    // so empty data, as in "IEND", skips the call.
    Common::StoreBigEndian(check, data.empty() ? type_crc : libdeflate_crc32(type_crc, data.data(), data.size()), 4);
    for (const ByteSpan part : {ByteSpan(length), Common::AsBytes(type), data, ByteSpan(check)})
        out.WriteBuffer(part);
}

/// The header and the resolution both are two numbers and some bytes.
void WriteChunk(FilterWriter& out, std::string_view type, uint32_t x, uint32_t y, std::initializer_list<uint8_t> more) {
    // Leaves eight bytes for `more`: the header takes five of them, the resolution one.
    uint8_t data[16];
    Common::StoreBigEndian(data, x, 4);
    Common::StoreBigEndian(data + 4, y, 4);
    WriteChunk(out, type, {data, std::ranges::copy(more, data + 8).out});
}

/// Photographs and gradients change by little from most pixels to the next, and are best predicted. Text and
/// drawings are runs and repeated shapes, which prediction only hides. Some samples of the row tell which it is.
bool IsSmooth(ByteSpan row, size_t pixel_size) {
    constexpr size_t sample_step = 13;
    size_t small_steps = 0, large_steps = 0;
    // A step of 13 has no factor in common with pixel sizes of 1 to 8 bytes, so the samples pass
    // through all bytes of a pixel instead of staying on one component.
    for (size_t i = pixel_size; i < row.size(); i += sample_step) {
        const int step = std::abs(row[i] - row[i - pixel_size]);
        small_steps += step > 0 && step < 32;
        large_steps += step >= 32;
    }
    // A row of 3000 bytes needs more than 28 small steps, and more than twice as many as large
    // ones. Equal neighbours count as neither, so a flat row isn't smooth.
    return small_steps > 2 * large_steps && small_steps > row.size() / sample_step / 8;
}

void SubtractPaeth(const uint8_t* __restrict row, const uint8_t* __restrict above, size_t size, size_t pixel_size,
                   uint8_t* __restrict out) {
    // With nothing to the left, left and corner count as 0, and Paeth then yields the byte above.
    for (size_t i = 0; i < pixel_size; ++i)
        out[i] = row[i] - above[i];
    // The intermediate values of Paeth lie between -510 and 765, which int16_t holds. The
    // difference wraps modulo 256, and so does the decoder's sum.
    for (size_t i = pixel_size; i < size; ++i)
        out[i] = row[i] - Paeth<int16_t>(row[i - pixel_size], above[i], above[i - pixel_size]);
}

/// Turns rows into "IDAT" chunks.
class RowWriter {
public:
    // The band holds whole rows, each with its predictor byte, at least one and at most the
    // height. Rows of 3000 bytes give 262144 / 3001 = 87 rows a band.
    RowWriter(FilterWriter& out, size_t row_size, uint32_t height, size_t pixel_size, bool can_predict)
        : m_out(out),
          m_row_size(row_size),
          m_rows_left(height),
          m_pixel_size(pixel_size),
          m_can_predict(can_predict),
          m_band(std::clamp<size_t>(e_band_size / (row_size + 1), 1, height) * (row_size + 1)) {
        // Exactly one compressor is created. A default level of 0 or more, or an image of at most
        // 16384 bytes, goes to the Deflater.
        if (GetDefaultFlateLevel() < 0 && row_size * height > e_small_image)
            m_quick.emplace(pixel_size);
        else
            m_thorough.emplace(-1, false);
    }

    void Write(const uint8_t* row, const uint8_t* above) {
        uint8_t* const out = m_band.GetData() + m_band_size;
        if (m_can_predict && IsSmooth({row, m_row_size}, m_pixel_size)) {
            out[0] = e_png_paeth;
            SubtractPaeth(row, above, m_row_size, m_pixel_size, out + 1);
        } else if (std::memcmp(row, above, m_row_size) == 0) {
            // The row repeats the one above, so its differences are all zero. A blank first row
            // comes here too, as the row above it is zeros.
            out[0] = e_png_up;
            std::memset(out + 1, 0, m_row_size);
        } else {
            out[0] = e_png_none;
            std::memcpy(out + 1, row, m_row_size);
        }
        m_band_size += m_row_size + 1;
        // The count drops before WriteBand runs, which takes 0 rows left as the sign to end the
        // stream. The last band may be only partly full.
        if (--m_rows_left == 0 || m_band_size == m_band.GetSize())
            WriteBand(m_band.Bytes().first(std::exchange(m_band_size, 0)));
    }

private:
    void WriteBand(ByteSpan band) {
        if (m_quick)
            return WriteChunk(m_out, "IDAT", m_quick->Compress(band, m_rows_left == 0));
        MemoryFilter compressed(band.size() / 2);
        FilterWriter writer(compressed);
        m_thorough->Write(band, writer);
        if (m_rows_left == 0)
            m_thorough->Finish(writer);
        // The compressor may hold its output back until a later band, and then there is no chunk
        // to write.
        if (writer.Count() > 0)
            WriteChunk(m_out, "IDAT", compressed.GetData());
    }

    FilterWriter& m_out;
    const size_t m_row_size;
    uint32_t m_rows_left;
    const size_t m_pixel_size;
    const bool m_can_predict;
    Common::AlignedBuffer m_band;
    size_t m_band_size = 0;
    std::optional<PixelDeflater> m_quick;
    std::optional<Deflater> m_thorough;
};

}  // namespace

void PNGCompress(FilterWriter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                 uint32_t color_model, uint32_t bits_per_component, const uint8_t* palette, double dpi,
                 const uint8_t* alpha_table, uint32_t palette_entries) {
    // An unknown colour model is treated as gray.
    const Layout& layout = layouts[color_model <= e_palette ? color_model : 0];
    const uint32_t bits = bits_per_component;
    VNX_CHECK(width > 0 && width <= INT32_MAX && height > 0 && height <= INT32_MAX && row_bytes >= 0, e_failure);
    VNX_CHECK(std::has_single_bit(bits) && bits >= layout.min_bits && bits <= layout.max_bits, e_failure);
    VNX_CHECK(color_model != e_palette || (palette && palette_entries > 0), e_failure);
    const size_t row_size = RowSize(width, layout.components, bits);

    out.WriteString("\x89PNG\r\n\x1A\n");
    WriteChunk(out, "IHDR", width, height, {static_cast<uint8_t>(bits), layout.color_type, 0, 0, 0});
    if (color_model == e_palette) {
        // An index of 4 bits reaches 16 entries, so the rest of a palette of 256 is left out.
        const size_t entries = std::min(palette_entries, 1u << bits);
        WriteChunk(out, "PLTE", {palette, 3 * entries});
        if (alpha_table)
            WriteChunk(out, "tRNS", {alpha_table, entries});
    }
    // Inches become metres: 300 dpi gives 11811.
    const uint32_t per_metre = dpi > 0 ? Common::SaturateCast<int32_t>(dpi * 39.37 + 0.5) : 0;
    WriteChunk(out, "pHYs", per_metre, per_metre, {dpi > 0});

    // Prediction works on whole bytes, and palette indices that are close needn't be similar
    // colours, so both cases go without.
    RowWriter rows(out, row_size, height, RowSize(1, layout.components, bits), color_model != e_palette && bits >= 8);
    // Fits the longer of the source row and the PNG row. Excess source bytes are read to stay in
    // step but not written. `above` starts as zeros, which PNG prescribes for the first row.
    std::vector<uint8_t> row(std::max<size_t>(row_size, row_bytes)), above(row.size());
    for (uint32_t y = 0; y < height; ++y, row.swap(above)) {
        // A source row that is short, or cut off by the end of the input, is filled up with zeros.
        std::fill(row.begin() + in.Read(row.data(), row_bytes), row.end(), 0);
        rows.Write(row.data(), above.data());
    }
    WriteChunk(out, "IEND", {});
    out.FlushAll();
}

void MakeMaskPalette(uint8_t alpha_table[2], uint8_t palette[6], const uint8_t* color, bool inverted, bool alpha_only) {
    constexpr uint8_t black[3] = {};
    if (!color)
        color = black;
    std::fill_n(palette, 6, 255);
    // `inverted` serves as the index of the painted entry, and the other one becomes transparent.
    alpha_table[!inverted] = 0;
    // Weighs the colour by brightness: pure green gives 0.59 * 255 + 0.5 = 150.95, so 150.
    alpha_table[inverted] =
        alpha_only ? static_cast<uint8_t>(0.3 * color[0] + 0.59 * color[1] + 0.11 * color[2] + 0.5) : 255;
    if (!alpha_only)
        std::copy_n(color, 3, palette + 3 * inverted);
}

}  // namespace vnx::Filters::PNG
