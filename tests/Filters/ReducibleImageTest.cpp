#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "Common/ByteSpan.h"
#include "Filters/DCTDecode.h"
#include "Filters/JPEGCompress.h"
#include "Filters/JPXDecode.h"
#include "Filters/JPXEncode.h"
#include "Filters/MemoryFilter.h"
#include "Filters/ReducibleImage.h"

namespace vnx::Filters {
namespace {

constexpr int e_width = 101, e_height = 70;

/// A gray picture that gets lighter by 2 with each column.
std::unique_ptr<Filter> OpenDecoder(bool is_jpeg) {
    std::vector<uint8_t> pixels(e_width * e_height);
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<uint8_t>(i % e_width * 2);
    MemoryFilter input(pixels);
    FilterReader reader(input);
    auto file = is_jpeg ? std::make_unique<MemoryFilter>()
                        : JPX::EncodeImage(reader, e_width, e_height, e_width, JPX::e_gray, 1);
    if (is_jpeg)
        JPEG::JPEGCompress(*file, reader, e_height, e_width, e_width, JPEG::e_gray);
    file->SetAsInputFilter();
    if (is_jpeg)
        return std::make_unique<DCTDecode>(std::move(file));
    return std::make_unique<JPXDecode>(std::move(file), 1);
}

TEST(ReducibleImage, DeliversThePictureAtTheLevelItGrants) {
    const struct {
        const char* what;
        bool is_jpeg;
        int said_width, asked, granted;
    } cases[] = {
        {"JPEG",                             true,  e_width, 2, 2},
        {"JPEG beyond its blocks",           true,  e_width, 5, 3},
        {"JPEG of another size",             true,  100,     2, 0},
        {"JPEG 2000",                        false, e_width, 2, 2},
        {"JPEG 2000 beyond its resolutions", false, e_width, 9, 5},
        {"JPEG 2000 of another size",        false, 100,     2, 0},
    };
    for (const auto& c : cases) {
        const auto decoder = OpenDecoder(c.is_jpeg);
        ASSERT_EQ(dynamic_cast<ReducibleImage&>(*decoder).Reduce(c.said_width, e_height, c.asked), c.granted) << c.what;
        const std::vector<uint8_t> pixels = ReadAll(*decoder);
        const size_t side = 1 << c.granted, width = (e_width + side - 1) / side;
        ASSERT_EQ(pixels.size(), width * ((e_height + side - 1) / side)) << c.what;
        EXPECT_NEAR(pixels[width + width / 2], 2 * side * (width / 2), side + 2) << c.what;
    }
}

TEST(ReducibleImage, JPEG2000ThatIsCutOffKeepsItsCoarseResolutions) {
    constexpr int side = 256;
    std::vector<uint8_t> pixels(side * side);  // noise around a middle gray: most of the data is the finest resolution
    std::ranges::generate(pixels, [random = std::minstd_rand()]() mutable { return 136 + random() % 49; });
    MemoryFilter input(pixels);
    FilterReader reader(input);
    const auto file = JPX::EncodeImage(reader, side, side, side, JPX::e_gray, 1);
    const Common::ByteSpan data = file->GetData();
    for (size_t size = data.size() / 10; size < data.size(); size += data.size() / 10) {
        JPXDecode decoder(std::make_unique<MemoryFilter>(data.first(size)), 1);
        ASSERT_EQ(decoder.Reduce(side, side, 3), 3);
        const std::vector<uint8_t> small = ReadAll(decoder);
        ASSERT_EQ(small.size(), 32u * 32);
        EXPECT_NEAR(small[500], 160, 8) << size;
    }
}

}  // namespace
}  // namespace vnx::Filters
