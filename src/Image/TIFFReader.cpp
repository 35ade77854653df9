#include "Image/TIFFReader.h"

#include <algorithm>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Filters/FilterReader.h"

namespace vnx::Img {
namespace {

// Callers rely on the texts of this file, with their line feeds: never mend them.
constexpr const char* e_corrupt = "Corrupt TIFF image\n";

}  // namespace

bool TIFFReader::HasSignature(std::span<const uint8_t> file) {
    using namespace std::string_view_literals;
    constexpr std::string_view signatures[] = {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv};  // "+": of large files
    return std::ranges::any_of(signatures, [&](std::string_view s) { return Common::AsText(file).starts_with(s); });
}

TIFFReader::TIFFReader(Filters::Filter& file) : m_data(Filters::ReadAll(file)), m_input(m_data), m_file(m_input) {
    CheckComplete();
    VNX_CHECK(Get(), "Failed to open the given TIFF image\n");
}

void TIFFReader::CheckComplete() const { VNX_CHECK(!m_file.IsCutShort(), e_corrupt); }

bool TIFFReader::NextPage() {
    m_is_page_damaged = false;
    const bool has_page = TIFFReadDirectory(Get());
    CheckComplete();
    return has_page;
}

std::vector<uint8_t> TIFFReader::ReadPlane(uint16_t plane, const SampleLayout& layout) {
    std::vector<uint8_t> samples(layout.GetSize());
    m_file.TakeComplaint();  // of the tags
    if (TIFFIsTiled(Get()))
        ReadTiles(plane, layout, samples.data());
    else
        ReadStrips(plane, layout, samples.data());
    CheckComplete();
    m_is_page_damaged |= m_file.TakeComplaint();
    if (layout.bpc % 8 == 0)
        SwapSampleBytes(samples, layout.bpc);
    return samples;
}

void TIFFReader::ReadStrips(uint16_t plane, const SampleLayout& layout, uint8_t* out) {
    const size_t row_size = layout.GetRowSize();
    const size_t strip_rows = std::max<uint32_t>(GetTag(TIFFTAG_ROWSPERSTRIP, UINT32_MAX), 1);
    for (size_t y = 0; y < layout.height; y += strip_rows)
        TIFFReadEncodedStrip(Get(), TIFFComputeStrip(Get(), y, plane), out + y * row_size,
                             std::min(strip_rows, layout.height - y) * row_size);
}

void TIFFReader::ReadTiles(uint16_t plane, const SampleLayout& layout, uint8_t* out) {
    const SampleLayout tile{GetTag<uint32_t>(TIFFTAG_TILEWIDTH, 0), GetTag<uint32_t>(TIFFTAG_TILELENGTH, 0), layout.bpc,
                            layout.spp};
    VNX_CHECK(tile.width > 0 && tile.height > 0 && tile.width * tile.bpc * tile.spp % 8 == 0, e_corrupt);
    const size_t row_size = layout.GetRowSize(), tile_row_size = tile.GetRowSize();
    std::vector<uint8_t> samples(
        SampleLayout{tile.width, std::min(tile.height, layout.height), tile.bpc, tile.spp}.GetSize());

    for (size_t y = 0; y < layout.height; y += tile.height) {
        for (size_t x = 0, offset = 0; x < layout.width; x += tile.width, offset += tile_row_size) {
            if (TIFFReadEncodedTile(Get(), TIFFComputeTile(Get(), x, y, 0, plane), samples.data(), samples.size()) < 0)
                continue;
            for (size_t row = 0; row < std::min(tile.height, layout.height - y); ++row)
                std::copy_n(&samples[row * tile_row_size], std::min(tile_row_size, row_size - offset),
                            out + (y + row) * row_size + offset);
        }
    }
}

}  // namespace vnx::Img
