#include <gtest/gtest.h>

#include <thread>

#include "PDF/Image/Levels/CachedImage.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::PDF {
namespace {

std::unique_ptr<SDF::SDFDoc> MakeImageDoc(const std::string& entries, const std::string& data = "") {
    return Test::MakeSDFDoc({"/Type /Catalog", Test::Stream("/Subtype /Image /BitsPerComponent 8 " + entries, data)});
}

TEST(CachedImage, KeepsTheLevelsThatAreWorthIt) {
    const struct {
        const char *what, *entries;
        MipLevelRange levels;
    } cases[] = {
        {"tiny",    "/Width 16 /Height 16 /ColorSpace /DeviceGray",       {0, 0}},
        {"a photo", "/Width 1000 /Height 1000 /ColorSpace /DeviceRGB",    {0, 5}},
        {"a strip", "/Width 20 /Height 5000 /ColorSpace /DeviceGray",     {0, 0}},
        {"400 MiB", "/Width 20480 /Height 20480 /ColorSpace /DeviceGray", {1, 9}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CachedImage(Image(MakeImageDoc(c.entries)->GetObj(2)), {}).ComputeMipLevels(), c.levels) << c.what;
}

TEST(CachedImage, StartsOverAfterACancelAndKnowsHowFarItsDataReached) {
    const auto doc = MakeImageDoc("/Width 3 /Height 6 /ColorSpace /DeviceGray", "\x10\x20\x40\x30\x40\x60\x08\x08\x08");
    const Image image(doc->GetObj(2));
    CachedImage cached(image, {});
    cached.SetMipLevels({0, 1});
    const Common::CancelFlag cancel = true;
    cached.Decode(image, 1, &cancel);
    EXPECT_FALSE(cached.IsComplete());

    cached.Decode(image, 1, nullptr);
    ASSERT_TRUE(cached.IsComplete());
    EXPECT_EQ(cached.GetValidFraction(), 0.5);
    const ImageSlice half = cached.GetSlice(1);
    ASSERT_EQ(half.rows, 2);
    EXPECT_EQ((std::vector{half.Row(0)[0], half.Row(0)[1], half.Row(1)[0]}), (std::vector<uint8_t>{0x28, 0x50, 0x08}));
}

TEST(CachedImage, GoesOnFromTheRowsThatAreDone) {
    std::string samples(1500 * 1501, 0);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<char>(i * i >> 8);
    const auto doc = MakeImageDoc("/Width 1500 /Height 1501 /ColorSpace /DeviceGray", samples);
    struct : Image {
        using Image::Image;
        std::unique_ptr<Filters::Filter> GetImageData() const override {
            ++openings;
            return Image::GetImageData();
        }
        mutable int openings = 0;
    } image(doc->GetObj(2));
    CachedImage whole(image, {}), pieced(image, {});
    whole.SetMipLevels({0, 3});
    whole.Decode(image, 1, nullptr);
    image.openings = 0;

    pieced.KeepProgress();
    pieced.SetMipLevels({0, 3});
    Common::CancelFlag cancel = true, is_done = false;
    pieced.Decode(image, 1, &cancel);
    std::thread impatient([&] {
        while (!is_done)
            cancel = !cancel;
    });
    while (!pieced.IsComplete())
        pieced.Decode(image, 1, &cancel);
    is_done = true;
    impatient.join();
    EXPECT_EQ(image.openings, 1);
    for (int level = 0; level <= 3; ++level) {
        const ImageSlice a = whole.GetSlice(level), b = pieced.GetSlice(level);
        ASSERT_EQ(a.rows, b.rows);
        for (int y = 0; y < a.rows; ++y)
            ASSERT_TRUE(std::equal(a.Row(y), a.Row(y) + a.width, b.Row(y))) << level << ' ' << y;
    }
}

}  // namespace
}  // namespace vnx::PDF
