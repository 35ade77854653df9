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

void PackRow(std::span<const OutputDevice::Color> colors, bool as_gray, uint8_t* out) {
    for (const auto [red, green, blue] : colors) {
        if (as_gray)
            *out++ = Luminance(red, green, blue);
        else
            out = std::ranges::copy(std::initializer_list<uint8_t>{red, green, blue}, out).out;
    }
}

}  // namespace

PrinterRasterDevice::PrinterRasterDevice(std::shared_ptr<File> file, const Capabilities& capabilities)
    : MemoryDevice(capabilities), mp_file(std::move(file)) {
    VNX_CHECK(mp_file && capabilities.dpi_x > 0 && capabilities.dpi_y > 0, e_failure);
    mp_raster = cupsRasterOpen(mp_file->GetDescriptor(), CUPS_RASTER_WRITE_PWG);
    VNX_CHECK_AS(Common::IOException, mp_raster, e_failure);
}

PrinterRasterDevice::~PrinterRasterDevice() { cupsRasterClose(mp_raster); }

void PrinterRasterDevice::EndPage() {
    if (IsCancelled())
        return;
    cups_page_header2_t header = MakeHeader(*this);
    VNX_CHECK_AS(Common::IOException, cupsRasterWriteHeader2(mp_raster, &header), e_failure);

    std::vector<uint8_t> row(header.cupsBytesPerLine);
    for (int y = 0; y < GetHeight(); ++y) {
        PackRow(GetRow(y), header.cupsNumColors == 1, row.data());
        VNX_CHECK_AS(Common::IOException, cupsRasterWritePixels(mp_raster, row.data(), row.size()) == row.size(),
                     e_failure);
    }
}

}  // namespace vnx::Platform
