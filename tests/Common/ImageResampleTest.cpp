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

TEST(ImageResample, ThinLinesOfTwoColorsStay) {
    for (const uint8_t paper : {0x00, 0xFF}) {
        uint32_t width = 80, height = 40, bpc = 1;
        std::vector<uint8_t> samples(10 * height, paper), scaled;
        std::fill_n(&samples[13 * 10], 10, paper ^ 0xFF);  // a line in row 13
        Common::ImageResample(samples.data(), width, height, 10, 1, bpc, 0.5, scaled);
        ASSERT_EQ(std::tuple(width, height, bpc, scaled.size()), std::tuple(40u, 20u, 1u, 100u));
        const auto is_paper = [paper](uint8_t byte) { return byte == paper; };
        EXPECT_FALSE(std::all_of(scaled.begin() + 30, scaled.begin() + 35, is_paper));
        EXPECT_TRUE(std::all_of(scaled.begin(), scaled.begin() + 25, is_paper));
    }
}

}  // namespace
}  // namespace vnx::Img
