#include "Platform/Dib.h"
#include "Support/Bytes.h"

namespace vnx::Platform {
namespace {

using namespace vnx::Test;

/// The file around a header and pixels.
std::string MakeBmp(const std::string& info, const std::string& pixels) {
    return "BM" + Bytes({0, 0, 0, 0, 0, 0, 0, 0, int(14 + info.size()), 0, 0, 0}) + info + pixels;
}

std::string Info(int width, int height, int bits, int compression, const std::string& more = "") {
    return Bytes({40, 0, 0, 0, width, 0, 0, 0, height, 0, 0, 0, 1, 0, bits, 0, compression, 0, 0, 0}) +
           std::string(20, '\0') + more;
}

TEST(Dib, ReadsWhatBmpFilesHold) {
    const std::string palette = Bytes({0, 0, 0, 0, 0x33, 0x22, 0x11, 0});
    const std::string green_mask = Bytes({0, 0xF8, 0, 0, 0xE0, 7, 0, 0, 0x1F, 0, 0, 0});
    const std::string short_info = Bytes({12, 0, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 0, 0, 0, 0x33, 0x22, 0x11});
    // clang-format off
    const struct {
        const char* what;
        std::string info, pixels;
        uint32_t lower_left;
    } cases[] = {
        {"16 bits", Info(1, 1, 16, 0), Bytes({0x1F, 0, 0, 0}), 0xFF0000FF},
        {"bit fields", Info(1, 1, 16, 3, green_mask), Bytes({0xE0, 7, 0, 0}), 0xFF00FF00},
        {"runs of 4 bits", Info(3, 2, 4, 2, palette), Bytes({3, 0x10, 0, 0, 3, 0, 0, 1}), 0xFF112233},
        {"runs of 8 bits, and pixels one by one",
         Info(4, 1, 8, 1, palette), Bytes({0, 3, 1, 0, 0, 0, 1, 1, 0, 1}), 0xFF112233},
        {"a header of 12 bytes", short_info, Bytes({0x80, 0, 0, 0}), 0xFF112233},
        {"32 bits whose alpha nobody set", Info(1, 1, 32, 0), Bytes({0x33, 0x22, 0x11, 0}), 0xFF112233},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto bitmap = Bitmap::Decode(AsBytes(MakeBmp(c.info, c.pixels)));
        ASSERT_TRUE(bitmap) << c.what;
        EXPECT_EQ(bitmap->GetPixel(0, bitmap->GetHeight() - 1), c.lower_left) << c.what;
        EXPECT_FALSE(Bitmap::Decode(AsBytes(MakeBmp(c.info, "")))) << c.what;
    }
}

TEST(Dib, UndoesPremultiplication) {
    const std::string info = Info(1, 1, 32, 0), pixel = Bytes({0, 0x40, 0x80, 0x80});
    const auto bitmap = Dib::Read(AsBytes(info), AsBytes(pixel))->Decode(Dib::e_premultiplied);
    EXPECT_EQ(bitmap->GetPixel(0, 0), 0x80FF8000);
}

}  // namespace
}  // namespace vnx::Platform
