/*
 * Checks the blending of single pixels and spans, and how stacked elements are marked. Random
 * spans are painted twice, once by the span methods and once pixel by pixel through BlendPix, and
 * must agree byte for byte; the blend modes are then checked against fixed results. That order
 * matters for trust in a span, since the first test proves agreement with BlendPix and the second
 * pins down what BlendPix itself gives.
 */
#include <gtest/gtest.h>

#include <random>

#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"
#include "PDF/Render/PDFAGG/Compositor/PixFmt.h"

namespace vnx::PDF {
namespace {

using Bytes = std::vector<uint8_t>;

/// Premultiplied pixels, with many that are transparent or opaque.
Bytes RandomPixels(std::mt19937& random, int count, int components) {
    Bytes bytes;
    for (int i = 0; i < count; ++i) {
        // Values from 0 to 511 are shifted by 128 and clamped, so 129 of the 512 give alpha 0 and
        // another 129 give 255, about a quarter each. Colour bytes are drawn from 0 to alpha, as
        // premultiplied pixels require. With one component only the alpha is written, which serves
        // for covers and masks.
        const int alpha = std::clamp(static_cast<int>(random() % 512) - 128, 0, 255);
        for (int k = 1; k < components; ++k)
            bytes.push_back(random() % (alpha + 1));
        bytes.push_back(alpha);
    }
    return bytes;
}

TEST(PixFmt, SpansGiveTheBytesOfTheGeneralRule) {
    constexpr int length = 603;
    std::mt19937 random(1);
    // Three formats, five switches and three blend modes make 3 * 32 * 3 = 288 rounds. Round 100,
    // for example, has five components (100 % 3 = 1), a solid colour (33 & 1), the other switches
    // off and multiply (100 / 96 = 1).
    for (int round = 0; round < 288; ++round) {
        const int components = std::array{4, 5, 2}[round % 3];
        const bool is_solid = round / 3 & 1, has_covers = round / 6 & 1, has_mask = round / 12 & 1;
        const bool is_faded = round / 24 & 1, in_group = round / 48 & 1;

        const Bytes colors = RandomPixels(random, length, components), covers = RandomPixels(random, length, 1);
        Bytes mask = RandomPixels(random, 100, 1);
        SpanColor solid{};
        std::copy_n(colors.begin(), components, solid.begin());
        // Setting the lowest bit keeps the shared cover above 0, so a round without separate
        // covers still paints.
        const uint8_t cover = covers[0] | 1;

        const Bytes backdrop = RandomPixels(random, length, components);
        const auto paint = [&](bool by_span) {
            // Each call starts from a copy of the same backdrop, so the two results differ only by
            // the way they were painted. The group alpha is returned too, so a span that updates
            // it differently also fails.
            Bytes pixels = backdrop, group_alpha(length, 7);
            PixFmt format({
                pixels.data(), 0, {10, 5, 10 + length, 6},
                  components
            });
            format.SetCompOp(std::array{CompOp::e_src_over, CompOp::e_multiply, CompOp::e_screen}[round / 96]);
            format.SetFillAlpha(false, is_faded ? 0.6 : 1, false);
            format.SetGroupBuffers({in_group ? group_alpha.data() : nullptr});
            // The mask spans x from 470 to 569 while the span runs from 10 to 612, so one span
            // crosses both edges of the mask.
            if (has_mask)
                format.GetState().soft_mask = MaskView{
                    {mask.data(), 100, {470, 5, 570, 6}, 1},
                    77
                };

            if (by_span && is_solid)
                format.BlendSolidSpan(10, 5, length, solid, has_covers ? covers.data() : nullptr, cover);
            else if (by_span)
                format.BlendColorSpan(10, 5, length, colors.data(), has_covers ? covers.data() : nullptr, cover);
            else
                for (int i = 0; i < length; ++i)
                    format.BlendPix(10 + i, 5, &colors[is_solid ? 0 : i * components], has_covers ? covers[i] : cover);
            return std::pair(pixels, group_alpha);
        };
        ASSERT_EQ(paint(true), paint(false)) << "round " << round;
    }
}

TEST(PixFmt, BlendsOpaquePixels) {
    using enum CompOp;
    // Colour bytes run blue, green, red. Under hue, a gray source over pure red gives a gray of
    // the same luminosity, 0.3 * 255, about 77; green under saturation gives 0.59 * 255, about
    // 150. Overlay of 64 on 64 gives 2 * 64 * 64 / 255, about 32, and hard light gives the same
    // with backdrop and source swapped.
    const struct {
        const char* what;
        CompOp op;
        Bytes backdrop, source, expected;
    } cases[] = {
  // clang-format off
        {"multiply", e_multiply, {255, 128, 0, 255}, {128, 128, 128, 255}, {128, 64, 0, 255}},
        {"screen", e_screen, {255, 128, 0, 255}, {128, 128, 128, 255}, {255, 192, 128, 255}},
        {"overlay", e_overlay, {64, 192, 0, 255}, {64, 64, 255, 255}, {32, 161, 0, 255}},
        {"hard light", e_hard_light, {64, 64, 255, 255}, {64, 192, 0, 255}, {32, 161, 0, 255}},
        {"darken", e_darken, {10, 200, 0, 255}, {20, 100, 5, 255}, {10, 100, 0, 255}},
        {"lighten", e_lighten, {10, 200, 0, 255}, {20, 100, 5, 255}, {20, 200, 5, 255}},
        {"dodge", e_color_dodge, {0, 64, 200, 255}, {255, 127, 200, 255}, {0, 127, 255, 255}},
        {"burn", e_color_burn, {255, 191, 50, 255}, {0, 128, 50, 255}, {255, 127, 0, 255}},
        {"soft light", e_soft_light, {64, 64, 0, 255}, {0, 255, 255, 255}, {16, 128, 0, 255}},
        {"difference", e_difference, {9, 200, 0, 255}, {9, 50, 255, 255}, {0, 150, 255, 255}},
        {"exclusion", e_exclusion, {255, 0, 128, 255}, {255, 77, 128, 255}, {0, 77, 127, 255}},
        {"hue of a gray", e_hue, {0, 0, 255, 255}, {9, 9, 9, 255}, {77, 77, 77, 255}},
        {"saturation of a gray", e_saturation, {0, 255, 0, 255}, {9, 9, 9, 255}, {150, 150, 150, 255}},
        {"color on white", e_color, {255, 255, 255, 255}, {0, 0, 255, 255}, {255, 255, 255, 255}},
        {"luminosity takes the source's black",
         e_luminosity,
         {9, 9, 9, 1, 255},
         {70, 70, 70, 2, 255},
         {70, 70, 70, 2, 255}},
        {"color keeps the backdrop's black", e_color, {9, 9, 9, 1, 255}, {70, 70, 70, 2, 255}, {9, 9, 9, 1, 255}},
        {"any mode on nothing", e_hue, {0, 0, 0, 0}, {1, 2, 3, 4}, {1, 2, 3, 4}},
        {"hue has no meaning in gray", e_hue, {9, 255}, {70, 255}, {9, 255}},
        {"a colour above its alpha", e_luminosity, {255, 255, 255, 1}, {0, 0, 0, 255}, {0, 0, 0, 255}},
  // clang-format on
    };
    for (const auto& c : cases) {
        Bytes pixel = c.backdrop;
        // The size of the pixel selects the format: 2 bytes for gray, 4 for RGB and 5 for CMYK,
        // each with alpha last.
        PixFmt format(PixelBuffer::Over(pixel.data(), 1, 1, 0, static_cast<int>(pixel.size())));
        format.SetCompOp(c.op);
        format.BlendPix(0, 0, c.source.data(), 255);
        for (size_t i = 0; i < pixel.size(); ++i)
            EXPECT_NEAR(pixel[i], c.expected[i], 1) << c.what << ", byte " << i;
    }
}

// An alpha of 0.5 gives 127 in the pixel and in the shape buffer. If it were applied once as shape
// and again as opacity, the pixel would end near 63.
TEST(PixFmt, AlphaThatIsShapeCountsOnce) {
    Bytes pixel(4), shape(1);
    PixFmt format(PixelBuffer::Over(pixel.data(), 1, 1, 0, 4));
    format.SetGroupBuffers({.shape = shape.data()});
    format.SetFillAlpha(true, 0.5, false);
    format.BlendSolidSpan(0, 0, 1, {0, 0, 0, 255}, nullptr);
    EXPECT_EQ(pixel[3], 127);
    EXPECT_EQ(shape[0], 127);
}

TEST(OverlapAnalysis, MarksADeepPileWithoutRecursion) {
    OverlapAnalysis analysis({0, 0, 1, 1}, {});
    // All 100,000 elements paint the same pixel, so marking the top one reaches down through the
    // whole pile. One nested call per element would risk running out of stack.
    for (int i = 0; i < 100'000; ++i) {
        analysis.IncrementZId();
        analysis.SetState(OverlapAnalysis::e_tracked);
        analysis.NotePixel(0, 0, {255, 255, 255});
    }
    // The mark goes to the newest element, which becomes clipped, and the oldest one at the bottom
    // must learn that it lies below a marked one.
    analysis.MarkElement(OverlapAnalysis::e_clipped);
    EXPECT_EQ(analysis.GetStates().front(), OverlapAnalysis::e_below_marked);
    EXPECT_EQ(analysis.GetStates().back(), OverlapAnalysis::e_clipped);
}

}  // namespace
}  // namespace vnx::PDF
