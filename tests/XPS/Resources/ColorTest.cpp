/*
 * Parses color texts, writes them again and converts them to sRGB. The first half compares the
 * written form, in which alpha is multiplied by an opacity from outside. The second half needs a
 * package with profile parts, as a ContextColor names its profile by part.
 */
#include "Support/Bytes.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "XPS/Package.h"
#include "XPS/Resources/Color.h"
#include "XPS/Resources/ColorProfiles.h"
#include "XPS/WriteContext.h"

namespace vnx::xps {
namespace {

using namespace vnx::Test;

std::string WrittenAgain(std::string_view text, double opacity = 1) {
    WriteContext context;
    context.keeps_part_names = true;
    // The part name is the base for a relative profile name, so ../inks.icc becomes /inks.icc.
    return Written([&](Filters::FilterWriter& writer) { Color(text, "/p/1.fpage").Write(context, writer, opacity); });
}

TEST(Color, ReadsAndWritesItsSyntaxes) {
    // clang-format off
    const struct {
        // Half of 255 is 127.5 and is cut to 7F. A text with # or a name that can't be read
        // becomes white. Components beyond 0 to 1 are clamped, and a full alpha isn't written. In
        // a ContextColor empty components are skipped, and a comma in the profile's name doesn't
        // end it.
        const char *text, *written;
        double opacity = 1;
    } cases[] = {
        {"#FF0000",                                  "\"#FF0000\""                               },
        {"#80FF0000",                                "\"#80FF0000\""                             },
        {"#FF0000",                                  "\"#7FFF0000\"",                         0.5},
        {"#F00",                                     "\"#FFFFFF\""                               },
        {"red",                                      "\"#FFFFFF\""                               },
        {"sc#0.5,1,0,0",                             "\"sc#0.5,1,0,0\""                          },
        {"sc#1.5, -1, 1e-1",                         "\"sc#1,0,0.1\""                            },
        {"ContextColor ../inks.icc 1.0, 0.1,0.2,,1", "\"ContextColor /inks.icc 1,0.1,0.2,1\""    },
        {"ContextColor /a,b.icc 0.5,1",              "\"ContextColor /a,b.icc 0.25,1\"",      0.5},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_EQ(WrittenAgain(c.text, c.opacity), c.written) << c.text;
    // Unlike the unreadable texts above, a wrong count of numbers is an error.
    EXPECT_FAILS(Color("sc#1,2,3,4,5", "/"), "wrong pattern");
    EXPECT_FAILS(Color("ContextColor /inks.icc", "/"), "wrong pattern");
}

TEST(Color, BecomesSRGB) {
    // Needs a Python with Pillow, which makes the profile.
    const std::string rgb_profile =
        Python("from PIL import ImageCms; out(ImageCms.ImageCmsProfile(ImageCms.createProfile('sRGB')).tobytes())");
    const Parts parts = {
        {"/rgb.icc",  rgb_profile },
        {"/none.icc", "no profile"}
    };
    const Package package(Input(MakeXps({""}, parts)));
    ColorProfiles profiles(package);

    // Alpha comes first. Up to about 0.0031 the sRGB curve is a straight line, so 0.002 * 12.92 =
    // 0.0258, while 0.2140 lies on the curved part and gives 0.5.
    const Color linear = profiles.ConvertToRGB(Color("sc#0.5,0.002,0.2140,1", "/"));
    EXPECT_NEAR(linear.components.Get(0), 0.0258, 1e-3) << "dark tones stay apart";
    EXPECT_NEAR(linear.components.Get(1), 0.5, 1e-3);
    EXPECT_EQ(linear.alpha, 0.5);
    EXPECT_EQ(linear.kind, Color::e_srgb);

    // Alpha 1 is followed by four components for three channels. One too few is an error, as the
    // next check shows.
    const Color managed = profiles.ConvertToRGB(Color("ContextColor /rgb.icc 1,0,0.5,1,0.3", "/"));
    EXPECT_NEAR(managed.components.Get(1), 0.5, 0.01) << "what the profile has no channel for is ignored";
    EXPECT_FAILS(profiles.ConvertToRGB(Color("ContextColor /rgb.icc 1,0,0.5", "/")), "fewer components");
    EXPECT_FAILS(profiles.ConvertToRGB(Color("ContextColor /gone.icc 1,0,0.5,1", "/")), "ICC profile: /gone.icc");
    EXPECT_FAILS(profiles.ConvertToRGB(Color("ContextColor /none.icc 1,0,0.5,1", "/")), "Failed to open");
}

}  // namespace
}  // namespace vnx::xps
