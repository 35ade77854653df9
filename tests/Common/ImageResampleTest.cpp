#include <gtest/gtest.h>

#include "Common/ImageResample.h"

namespace vnx::Img {
namespace {

TEST(ImageResample, ReadsEveryComponentAtTheOriginalDepth) {
    uint32_t width = 100, height = 10, bpc = 4;
    std::vector<uint8_t> samples, scaled;
    for (uint32_t i = 0; i < 52 * height; ++i)  // two pixels of red, and padding behind each row
        samples.insert(samples.end(), {0xF0, 0x0F, 0x00});
    Common::ImageResample(samples.data(), width, height, 156, 3, bpc, 0.1, scaled);
    EXPECT_EQ(std::tuple(width, height, bpc, scaled.size()), std::tuple(10u, 5u, 8u, 150u));
    EXPECT_EQ(std::tuple(scaled[147], scaled[148], scaled[149]), std::tuple(255, 0, 0));
}

}  // namespace
}  // namespace vnx::Img
