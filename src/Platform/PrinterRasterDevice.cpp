#include "Platform/PrinterRasterDevice.h"

#include <cups/raster.h>

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Fractions.h"
#include "Platform/File.h"

namespace vnx::Platform {
namespace {

constexpr const char* e_failure = "Could not write bitmap to printer";

cups_page_header2_t MakeHeader(const MemoryDevice& page) {
    const OutputDevice::Capabilities capabilities = page.GetCapabilities();
    cups_page_header2_t header{};
    header.HWResolution[0] = capabilities.dpi_x;
    header.HWResolution[1] = capabilities.dpi_y;
    header.PageSize[0] = uint64_t{72} * page.GetWidth() / capabilities.dpi_x;
    header.PageSize[1] = uint64_t{72} * page.GetHeight() / capabilities.dpi_y;
    header.NumCopies = 1;
    header.cupsWidth = page.GetWidth();
    header.cupsHeight = page.GetHeight();
    header.cupsColorSpace = capabilities.is_monochrome ? CUPS_CSPACE_SW : CUPS_CSPACE_SRGB;
    header.cupsNumColors = capabilities.is_monochrome ? 1 : 3;
    header.cupsBitsPerColor = 8;
    header.cupsBitsPerPixel = 8 * header.cupsNumColors;
    header.cupsBytesPerLine = header.cupsWidth * header.cupsNumColors;
    return header;
}

struct Turn {
    bool across = false, along = false;
};

/// What is to be mirrored on the back of a sheet so that it reads upright there.
Turn GetTurnOfBack(PrintOptions::Sides sides, const std::string& sheet_back) {
    const bool is_short = sides == PrintOptions::e_short_edge;
    if (sheet_back == "flipped")
        return {is_short, !is_short};
    if (sheet_back == (is_short ? "manual-tumble" : "rotated"))
        return {true, true};
    return {};
}

void PackRow(std::span<const OutputDevice::Color> colors, bool as_gray, uint8_t* out) {
    for (const auto [red, green, blue] : colors) {
        if (as_gray)
            *out++ = Luminance(red, green, blue);
        else
            out = std::ranges::copy(std::initializer_list<uint8_t>{red, green, blue}, out).out;
    }
}

}  // namespace

PrinterRasterDevice::PrinterRasterDevice(std::shared_ptr<File> file, const Capabilities& capabilities,
                                         PrintOptions::Sides sides, std::string sheet_back)
    : MemoryDevice(capabilities), mp_file(std::move(file)), m_sides(sides), m_sheet_back(std::move(sheet_back)) {
    VNX_CHECK(mp_file && capabilities.dpi_x > 0 && capabilities.dpi_y > 0, e_failure);
    mp_raster = cupsRasterOpen(mp_file->GetDescriptor(), CUPS_RASTER_WRITE_PWG);
    VNX_CHECK_AS(Common::IOException, mp_raster, e_failure);
}

PrinterRasterDevice::~PrinterRasterDevice() { cupsRasterClose(mp_raster); }

void PrinterRasterDevice::EndPage() {
    if (IsCancelled())
        return;
    cups_page_header2_t header = MakeHeader(*this);
    Turn turn;
    if (m_sides == PrintOptions::e_long_edge || m_sides == PrintOptions::e_short_edge) {
        header.Duplex = CUPS_TRUE;
        header.Tumble = m_sides == PrintOptions::e_short_edge ? CUPS_TRUE : CUPS_FALSE;
        turn = m_is_back ? GetTurnOfBack(m_sides, m_sheet_back) : Turn();
        m_is_back = !m_is_back;
    }
    header.cupsInteger[CUPS_RASTER_PWG_CrossFeedTransform] = turn.across ? -1 : 1;
    header.cupsInteger[CUPS_RASTER_PWG_FeedTransform] = turn.along ? -1 : 1;
    VNX_CHECK_AS(Common::IOException, cupsRasterWriteHeader2(mp_raster, &header), e_failure);

    std::vector<uint8_t> row(header.cupsBytesPerLine);
    std::vector<Color> mirrored;
    for (int y = 0; y < GetHeight(); ++y) {
        std::span<const Color> colors = GetRow(turn.along ? GetHeight() - 1 - y : y);
        if (turn.across)
            colors = mirrored = {colors.rbegin(), colors.rend()};
        PackRow(colors, header.cupsNumColors == 1, row.data());
        VNX_CHECK_AS(Common::IOException, cupsRasterWritePixels(mp_raster, row.data(), row.size()) == row.size(),
                     e_failure);
    }
}

}  // namespace vnx::Platform
