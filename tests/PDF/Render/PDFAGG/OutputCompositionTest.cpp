#include <gtest/gtest.h>

#include "PDF/Render/PDFAGG/OutputComposition.h"

namespace vnx::PDF {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(OutputComposition, ComposesAPixel) {
    const struct {
        const char* what;
        Bytes render, output;
        Composition how;
        Bytes expected;
    } cases[] = {
  // clang-format off
        {"nothing drawn", {0, 0, 0, 0}, {1, 2, 3, 4}, {}, {1, 2, 3, 4}},
        {"onto nothing", {10, 20, 30, 128}, {9, 9, 9, 0}, {}, {10, 20, 30, 128}},
        {"straight", {10, 20, 30, 128}, {0, 0, 0, 0}, {.straight_alpha = true}, {19, 39, 59, 128}},
        {"straight doesn't wrap", {128, 0, 0, 128}, {0, 0, 0, 64}, {.straight_alpha = true}, {255, 202, 202, 160}},
        {"over white", {0, 0, 0, 128}, {0, 0, 0, 255}, {}, {127, 127, 127, 255}},
        {"over red", {0, 0, 0, 128}, {0, 0, 0, 255}, {.background = {255, 0, 0}}, {0, 0, 127, 255}},
        {"over squares",
         {0, 0, 0, 128},
         {0, 0, 0, 255},
         {.background = {.is_checkerboard = true, .origin_x = 3}},
         {126, 126, 126, 255}},
        {"to gray", {0, 0, 255, 255}, {0, 255}, {}, {76, 255}},
        {"to inks", {255, 0, 255, 200, 255}, {0, 0, 0, 0, 255}, {}, {0, 255, 0, 55, 255}},
        {"half inks over paper", {128, 0, 128, 128, 128}, {0, 0, 0, 0, 255}, {}, {0, 128, 0, 0, 255}},
        {"half red for a CMYK parent",
         {0, 0, 128, 128},
         Bytes(5),
         {.blend = false, .keep_inverted = true},
         {128, 0, 0, 128, 128}},
  // clang-format on
    };
    const auto view = [](Bytes& pixel) {
        return PixelBuffer::Over(pixel.data(), 1, 1, 0, static_cast<int>(pixel.size()));
    };
    for (auto c : cases) {
        ASSERT_TRUE(ComposeBuffers(view(c.output), view(c.render), c.how)) << c.what;
        EXPECT_EQ(c.output, c.expected) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
