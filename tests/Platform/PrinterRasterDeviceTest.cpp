#include <cups/raster.h>
#include <gtest/gtest.h>

#include "Platform/File.h"
#include "Platform/PrinterRasterDevice.h"
#include "Support/Files.h"

namespace vnx::Platform {
namespace {

TEST(PrinterRasterDevice, WritesThePagesThatEndBeforeACancel) {
    const vnx::Test::TempFolder folder;
    {
        PrinterRasterDevice device(File::Open(folder / "job", File::e_write), {.dpi_x = 300, .dpi_y = 300});
        device.BeginPage(2, 1);
        device.FillRect({1, -5, 50, 50}, {1, 2, 3});
        device.EndPage();
        device.Cancel();
        device.EndPage();
    }
    const auto file = File::Open(folder / "job", File::e_read);
    const std::unique_ptr<cups_raster_t, void (*)(cups_raster_t*)> raster(
        cupsRasterOpen(file->GetDescriptor(), CUPS_RASTER_READ), cupsRasterClose);
    cups_page_header2_t header;
    ASSERT_TRUE(cupsRasterReadHeader2(raster.get(), &header));
    EXPECT_EQ(header.HWResolution[0], 300u);

    std::vector<uint8_t> row(header.cupsBytesPerLine);
    cupsRasterReadPixels(raster.get(), row.data(), row.size());
    EXPECT_EQ(row, (std::vector<uint8_t>{255, 255, 255, 1, 2, 3}));
    EXPECT_FALSE(cupsRasterReadHeader2(raster.get(), &header));
}

}  // namespace
}  // namespace vnx::Platform
