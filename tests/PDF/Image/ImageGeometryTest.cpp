#include <gtest/gtest.h>

#include "PDF/Image/ImageGeometry.h"

namespace vnx::PDF {
namespace {

TEST(ImageGeometry, FindsTheSizeOfARaster) {
    const struct {
        const char* what;
        double width, height;
        uint32_t dpi;
        uint64_t max_pixels;
        RasterSize expected;
    } cases[] = {
        {"a page",       612,   792, 96,         UINT64_MAX, {816, 1056, 96}  },
        {"few pixels",   612,   792, 96,         100'000,    {272, 352, 32}   },
        {"a long strip", 10000, 100, 300,        UINT64_MAX, {32768, 327, 235}},
        {"a hairline",   72,    0,   96,         UINT64_MAX, {96, 1, 96}      },
        {"no pixels",    72,    72,  96,         0,          {1, 1, 0}        },
        {"endless dots", 400,   400, UINT32_MAX, 2'000'000,  {1412, 1412, 254}},
    };
    for (const auto& c : cases) {
        const auto [width, height, dpi] = ComputeRasterSize(c.width, c.height, c.dpi, c.max_pixels);
        EXPECT_EQ(width, c.expected.width) << c.what;
        EXPECT_EQ(height, c.expected.height) << c.what;
        EXPECT_EQ(dpi, c.expected.dpi) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
