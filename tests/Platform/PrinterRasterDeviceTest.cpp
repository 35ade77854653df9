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

TEST(PrinterRasterDevice, TurnsTheBackAsThePrinterWantsIt) {
    constexpr OutputDevice::Color e_ink{0, 0, 0};
    const struct {
        PrintOptions::Sides sides;
        const char* sheet_back;
        size_t ink;  ///< Where the pixel at the upper left goes: 0 1 in the upper row, 2 3 in the lower.
    } cases[] = {
        {PrintOptions::e_one_sided,  "rotated",       0},
        {PrintOptions::e_long_edge,  "normal",        0},
        {PrintOptions::e_long_edge,  "rotated",       3},
        {PrintOptions::e_short_edge, "rotated",       0},
        {PrintOptions::e_long_edge,  "manual-tumble", 0},
        {PrintOptions::e_short_edge, "manual-tumble", 3},
        {PrintOptions::e_long_edge,  "flipped",       2},
        {PrintOptions::e_short_edge, "flipped",       1},
    };
    for (const auto& c : cases) {
        const vnx::Test::TempFolder folder;
        {
            PrinterRasterDevice device(File::Open(folder / "job", File::e_write), {.is_monochrome = true}, c.sides,
                                       c.sheet_back);
            for (int page = 0; page < 2; ++page) {
                device.BeginPage(2, 2);
                device.FillRect({0, 0, 1, 1}, e_ink);
                device.EndPage();
            }
        }
        const auto file = File::Open(folder / "job", File::e_read);
        const std::unique_ptr<cups_raster_t, void (*)(cups_raster_t*)> raster(
            cupsRasterOpen(file->GetDescriptor(), CUPS_RASTER_READ), cupsRasterClose);
        for (const size_t expected : {size_t{0}, c.ink}) {
            cups_page_header2_t header;
            ASSERT_TRUE(cupsRasterReadHeader2(raster.get(), &header));
            std::string pixels(4, 0), wanted(4, '\xFF');
            cupsRasterReadPixels(raster.get(), reinterpret_cast<uint8_t*>(pixels.data()), 2);
            cupsRasterReadPixels(raster.get(), reinterpret_cast<uint8_t*>(pixels.data()) + 2, 2);
            wanted[expected] = 0;
            EXPECT_EQ(pixels, wanted) << c.sides << ' ' << c.sheet_back;
        }
    }
}

}  // namespace
}  // namespace vnx::Platform
