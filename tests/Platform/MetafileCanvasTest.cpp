#include <gtest/gtest.h>

#include "Platform/Bitmap.h"
#include "Platform/MetafileCanvas.h"

namespace vnx::Platform {
namespace {

constexpr Canvas::Color e_red = 0xFFFF0000, e_half_red = 0x80FF0000;
const Canvas::Path e_square = Canvas::Path::OfRect({0, 0, 10, 10});

/// The types of the records behind the header, while their sizes lead from one to the next.
std::vector<uint32_t> GetRecordTypes(const std::vector<uint32_t>& file) {
    std::vector<uint32_t> types;
    for (size_t at = 0; at + 1 < file.size(); at += file[at + 1] / 4) {
        types.push_back(file[at]);
        if (file[at + 1] < 8 || file[at + 1] % 4 != 0)
            return {};
    }
    return types;
}

TEST(MetafileCanvas, WritesAFileThatHoldsTogether) {
    MetafileCanvas canvas(72, 144);
    canvas.Save();
    canvas.Clip(e_square, Common::Matrix2D(1, 1, -1, 1, 20, 20), Canvas::e_winding);
    canvas.Fill(e_square, {}, Canvas::e_even_odd, e_red);
    canvas.Restore();
    canvas.Stroke(e_square, {}, {}, e_red);
    canvas.DrawBitmap(Bitmap(3, 2, Bitmap::e_1bpp_indexed), Common::Matrix2D(30, 0, 0, 20, 0, 0), true);
    EXPECT_TRUE(canvas.IsComplete());

    const std::vector<uint32_t> file = canvas.Finish();
    const std::vector<uint32_t> types = GetRecordTypes(file);
    ASSERT_FALSE(types.empty());
    EXPECT_EQ(types.front(), 1u);
    EXPECT_EQ(types.back(), 14u);
    EXPECT_EQ(std::vector(file.begin() + 4, file.begin() + 14),
              std::vector<uint32_t>({7199, 14399, 0, 0, 2540, 5080, 0x464D4520, 0x10000, uint32_t(4 * file.size()),
                                     uint32_t(types.size())}));
}

TEST(MetafileCanvas, HasOneClipInEachState) {
    constexpr uint32_t e_clip = 30, e_save = 33, e_restore = 34;
    MetafileCanvas canvas(72, 72);
    canvas.Save();
    for (const double side : {50, 60, 30})  // the second changes nothing
        canvas.Clip(Canvas::Path::OfRect({0, 0, side, side}), {}, Canvas::e_winding);
    canvas.Restore();
    std::vector<uint32_t> types = GetRecordTypes(canvas.Finish());
    std::erase_if(types, [](uint32_t type) { return type != e_clip && type != e_save && type != e_restore; });
    EXPECT_EQ(types, (std::vector{e_save, e_clip, e_save, e_clip, e_restore, e_restore}));
}

TEST(MetafileCanvas, TellsWhatItCannotHold) {
    const std::pair<const char*, void (*)(Canvas&)> cases[] = {
        {"a half-transparent colour", [](Canvas& c) { c.Fill(e_square, {}, Canvas::e_winding, e_half_red); }},
        {"a bitmap with holes",
         [](Canvas& c) {
             c.DrawBitmap({1, 1, Bitmap::e_32bpp_argb}, {}, true);
         }                                                                                                  },
        {"a clip to a stroke",        [](Canvas& c) { c.ClipToStroke(e_square, {}, {}); }                   },
    };
    for (const auto& [what, draw] : cases) {
        MetafileCanvas canvas(72, 72);
        draw(canvas);
        EXPECT_FALSE(canvas.IsComplete()) << what;
    }
}

}  // namespace
}  // namespace vnx::Platform
