#include <thread>

#include "Common/ColorPt.h"
#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/Drawing.h"

namespace vnx::Test {
namespace {

using PDF::RenderJob;

const std::string page = "0 0 100 100 re f ";
const std::string tint = "<</FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 1 0 0]>>";
const std::string resources =
    "/XObject <</A 5 0 R>> /Font <</D <</Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats>> >> "
    "/ExtGState <</Half <</ca 0.5>> /Multiply <</BM /Multiply>> /Over <</op true /OPM 1>> /Over0 <</op true /OPM 0>> "
    "/Mask <</SMask <</S /Luminosity /G 5 0 R>> >> >> "
    "/ColorSpace <</Spot [/Separation /Rose /DeviceCMYK " +
    tint + "] /Cyan [/Separation /Cyan /DeviceCMYK " + tint + "] /None [/Separation /None /DeviceCMYK " + tint +
    "] /Two [/DeviceN [/Rose /Cyan] /DeviceCMYK 5 0 R]>>";

// clang-format off

TEST(RenderPage, KeepsToTheVisibleArea) {
    Drawing clipped;
    clipped.job.clip_rect = PDF::PixelBox{0, 0, 99, 99};
    clipped.Draw(page);
    clipped.Expect({
        {0,  50, white},
        {1,  50, black},
        {98, 50, black},
        {99, 50, white}
    });

    Drawing turned;
    turned.job.device_mtx = {0.5, 0.5, 0.5, -0.5, 0, 50};
    turned.Draw("-99 -99 999 999 re f");
    turned.Expect({
        {50, 50, black},
        {10, 10, white}
    });

    Drawing scrolled;
    scrolled.job.strips = PDF::BorderStrips{.left = 10, .bottom = 20};
    scrolled.Draw(page);
    scrolled.Expect({
        {10, 50, black},
        {11, 50, white},
        {50, 19, black},
        {50, 20, white}
    });
}

TEST(RenderPage, DrawsIntoBuffersFromTheBottomUp) {
    const std::vector mask{Form("/Group <</S /Transparency>>", "1 g 0 0 m 100 0 l 0 70 l f")};
    const Drawing down("/Mask gs " + page, resources, mask);
    Drawing up;
    up.job.target = PDF::PixelBuffer::Over(up.pixels.data(), 100, 100, -400, 4);
    up.Draw("/Mask gs " + page, resources, mask);
    down.Expect({
        {5, 5,  black},
        {5, 95, white}
    });
    for (int y = 0; y < 100; ++y)
        ASSERT_TRUE(std::equal(&up.pixels[400 * y], &up.pixels[400 * y] + 400, &down.pixels[400 * (99 - y)])) << y;
}

TEST(RenderPage, CallersSeeAmountsOfInk) {
    const std::vector red_group{
        Form("/Group <</S /Transparency /I true /CS /DeviceRGB>>", "/Half gs 1 0 0 rg 50 50 9 9 re f")};
    for (const auto mode : {RenderJob::e_direct, RenderJob::e_direct_locked, RenderJob::e_own_buffer}) {
        Drawing drawing(5);
        drawing.job.mode = mode;
        drawing.Draw("1 0 0.2 0 k 0 0 9 9 re f /A Do", resources, red_group);
        drawing.Expect({
            {5,  5,  {255, 0, 51, 0} },
            {20, 20, {0, 0, 0, 0}    },
            {55, 55, {0, 128, 128, 0}}
        });
    }
}

TEST(RenderPage, SimulatesOverprint) {
    const std::string yellow = "0 0 1 0 k " + page, spot = "/Spot cs 1 scn " + page;
    const struct {
        const char* what;
        std::string content;
        Shade inks;
    } cases[] = {
        {"a spot knocks out",           yellow + spot,                             {0, 255, 0, 0}  },
        {"a spot overprints",           yellow + "/Over gs " + spot,               {0, 255, 255, 0}},
        {"a spot is knocked out",       spot + yellow,                             {0, 0, 255, 0}  },
        {"a spot is overprinted",       spot + "/Over gs " + yellow,               {0, 255, 255, 0}},
        {"a shadow on a spot",          spot + "/Multiply gs 0 0 0 0.5 k " + page, {0, 255, 0, 128}},
        {"half a spot",                 "/Half gs " + spot,                        {0, 128, 0, 0}  },
        {"a process separation",        "/Cyan cs 1 scn " + page,                  {255, 0, 0, 0}  },
        {"a spot before a process ink", "/Two cs 1 0.5 scn " + page,               {127, 255, 0, 0}},
        {"none",                        yellow + "/None cs 1 scn " + page,         {0, 0, 255, 0}  },
        {"mode 1 keeps what is 0",      yellow + "/Over gs 1 0 0 0 k " + page,     {255, 0, 255, 0}},
        {"mode 0 doesn't",              yellow + "/Over0 gs 1 0 0 0 k " + page,    {255, 0, 0, 0}  },
    };
    for (const auto& c : cases) {
        for (const auto mode : {RenderJob::e_direct, RenderJob::e_own_buffer}) {
            Drawing drawing(5);
            drawing.job.mode = mode;
            drawing.engine.GetOptions().overprint_simulation = true;
            drawing.Draw(c.content, resources,
                         {Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1 0 1]", "{exch 0 0}")});
            drawing.Expect({{50, 50, c.inks}}, c.what);
        }
    }
}

TEST(RenderPage, AnnotationsLeaveATransparentPageAsItIs) {
    Drawing drawing;
    std::ranges::fill(drawing.pixels, 0);
    drawing.job.straight_alpha = true;
    drawing.job.mode = RenderJob::e_own_buffer;
    drawing.Draw("/Half gs 0.8 g " + page, resources);
    const std::vector<uint8_t> alone = drawing.pixels;

    drawing.job.mode = RenderJob::e_direct_locked;
    drawing.job.page_rect = {0, 0, 20, 20};
    for (int i = 0; i < 20; ++i)
        drawing.Draw("0 0 9 9 re f");
    drawing.Expect({
        {5,  5,  black          },
        {15, 15, {204, 204, 204}},
        {50, 50, {204, 204, 204}}
    });

    std::ranges::fill(drawing.pixels, 0);
    drawing.job.mode = RenderJob::e_own_buffer;
    drawing.job.reuse = true;
    drawing.Draw("");
    EXPECT_EQ(drawing.pixels, alone) << "published again";
}

TEST(RenderPage, WatchingTheProgressChangesNothing) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "progress is by design read from pixels that are being drawn";
#endif
    std::string content = "/Half gs ";
    for (int i = 0; i < 3000; ++i)
        content += std::to_string(i % 97) + " " + std::to_string(i % 89) + " 1.5 1.5 re f ";
    const auto draw = [&](bool is_watched) {
        Drawing drawing;
        std::ranges::fill(drawing.pixels, 0);
        drawing.job.mode = RenderJob::e_own_buffer;
        {
            const std::jthread viewer([&](std::stop_token stop) {
                while (is_watched && !stop.stop_requested()) {
                    drawing.engine.UpdateOutput(false);
                    drawing.engine.LockOutput();
                    drawing.engine.UnlockOutput();
                }
            });
            drawing.Draw(content, resources);
        }
        return drawing.pixels;
    };
    EXPECT_EQ(draw(true), draw(false));
}

TEST(RenderPage, ABlankTargetServesAsTheOwnBuffer) {
    for (const int components : {4, 5}) {
        for (const double page_left : {0, 500}) {
            Drawing apart(components), in_place(components);
            in_place.job.target_is_blank = true;
            for (Drawing* drawing : {&apart, &in_place}) {
                drawing->job.mode = RenderJob::e_own_buffer;
                drawing->job.page_rect = {page_left, 0, page_left + 100, 100};
                drawing->Draw("/Half gs /Multiply gs 1 0 0 rg 0 0 m 99 0 l 0 99 l f 0 1 0 rg 9 9 50 50 re f",
                              resources);
            }
            EXPECT_EQ(in_place.pixels, apart.pixels) << components << " " << page_left;
        }
    }
}

TEST(RenderPage, AFailureLeavesNothingBehind) {
    const std::string good = "1 g " + page + "0 g 0 0 m 99 3 l 7 99 l f";
    Drawing used("0 0 m 50 0 l 0 50 l W n /S sh",
                 "/Shading <</S <</ShadingType 1 /ColorSpace /DeviceGray /Function 5 0 R>> >>",
                 {Stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1]", "{pop pop pop}")});
    EXPECT_THAT(used.errors, testing::SizeIs(1));
    used.Draw(good);
    EXPECT_EQ(used.pixels, Drawing(good).pixels);
}

TEST(RenderPage, HiddenContentStillClips) {
    const std::string hidden = "/OC /Off BDC 1 0 0 rg ", shown = " EMC 0 0 1 rg 0 0 50 100 re f";
    for (const char* clip : {"0 0 70 70 re W f", "BT /D 80 Tf 4 Tr (n) Tj ET"}) {
        Drawing drawing;
        drawing.catalog_entries = "/OCProperties <</OCGs [5 0 R] /D <</OFF [5 0 R]>> >>";
        drawing.Draw(hidden + clip + shown, resources + " /Properties <</Off 5 0 R>>", {"/Type /OCG /Name (off)"});
        drawing.Expect({{30, 30, blue}, {53, 30, white}, {30, 90, white}}, clip);
    }
}

TEST(RenderPage, ACancelledDrawingIsNotPublished) {
    Common::CancelFlag cancel = false;
    Drawing drawing;
    drawing.job.mode = RenderJob::e_own_buffer;
    drawing.job.cancel = &cancel;
    drawing.engine.GetOptions().error_data = &cancel;
    drawing.engine.GetOptions().error_proc = [](const char*, void* flag) {
        *static_cast<Common::CancelFlag*>(flag) = true;
    };
    drawing.Draw(page + "ET");
    ASSERT_TRUE(cancel);
    drawing.Expect({{50, 50, white}});
}

TEST(RenderPage, DrawsBordersAndHighlights) {
    Drawing drawing("40 40 9 9 re f /Mask gs 0 0 1 1 re f", resources, {Form("/Group <</S /Transparency>>", "")});
    const double dashes[] = {5};
    drawing.engine.DrawHighlight(drawing.job, {30, 30, 60, 60}, {1, 1, 0, 1});
    drawing.engine.DrawBorder(drawing.job, {10.5, 10.5, 20.5, 20.5}, {1, 0, 0, 1}, {});
    drawing.engine.DrawBorder(drawing.job, {70, 70.5, 90, 90}, {0, 0, 1, 1}, {1, true, dashes});
    drawing.Expect({{35, 35, {255, 255, 0}}, {45, 45, black}}, "highlight");
    drawing.Expect({{10, 15, red}, {15, 20, red}, {15, 15, white}}, "frame");
    drawing.Expect({{72, 70, blue}, {77, 70, white}, {72, 89, white}, {72, 90, white}}, "underline");
}

TEST(RenderPage, AnalysesWhatHappensToText) {
    using enum PDF::OverlapAnalysis::State;
    const std::string text = "BT /D 80 Tf (n) Tj ET ";
    const struct {
        const char* what;
        std::string content;
        std::vector<int8_t> states;
    } cases[] = {
        {"alone",                          text,                          {0, e_tracked, 0}                      },
        {"covered",                        text + page,                   {0, e_covered, 0, 0}                   },
        {"under a veil",                   text + "/Multiply gs " + text, {0, e_below_marked, 0, 0, e_blended, 0}},
        {"cut",                            "0 0 20 20 re W n " + text,    {0, 0, e_clipped, 0}                   },
        {"in a form that is clipped away", "200 200 9 9 re W n /A Do",    {0, 0, 0, e_clipped, 0}                },
    };
    for (const auto& c : cases) {
        Drawing drawing;
        drawing.job.mode = RenderJob::e_own_buffer;
        drawing.engine.GetOptions().overlap_analysis = true;
        drawing.engine.GetOptions().analysis = {0.5, 0.5, 1e9};
        drawing.Draw(c.content, resources, {Form("", text)});
        EXPECT_THAT(drawing.engine.GetElementStates(), testing::ElementsAreArray(c.states)) << c.what;
        EXPECT_EQ(drawing.engine.GetElementId(100, 0), 0xFFFFFFFF);
    }
}

// clang-format on

}  // namespace
}  // namespace vnx::Test
