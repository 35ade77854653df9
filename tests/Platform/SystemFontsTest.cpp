#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include "Common/Exception.h"
#include "Platform/SystemFonts.h"
#include "Support/NoDescriptors.h"

namespace vnx::Platform::SystemFonts {
namespace {

TEST(SystemFonts, FindsFamiliesAndTheirMetricTwins) {
    const SystemFont* bold = FindFamily("liberation-serif", 700, true);
    ASSERT_TRUE(bold);
    EXPECT_EQ(bold->postscript_name, "LiberationSerif-BoldItalic");
    EXPECT_EQ(FindFace("Liberation Serif Bold Italic"), bold);
    EXPECT_EQ(FindFamily("No Such Family", 400, false), nullptr);

    const SystemFont* arial = FindFamily("Arial", 400, false);
    ASSERT_TRUE(arial);
    const SystemFontMetrics metrics = GetMetrics(*arial, 1000);
    EXPECT_EQ(std::pair(metrics.ascent, metrics.descent), std::pair(905, -211));
    EXPECT_EQ(std::pair(metrics.cell_ascent, metrics.cell_descent), std::pair(905, 211));
    EXPECT_EQ(std::pair(metrics.strike_out_position, metrics.strike_out_thickness), std::pair(258, 49));
}

#ifndef __SANITIZE_ADDRESS__  // it opens files itself
TEST(SystemFonts, AreListedOnceFilesCanBeOpened) {
    FcGetVersion();  // the first call loads the library, which takes a file as well
    {
        const vnx::Test::NoDescriptors none;
        try {
            List();  // where an earlier test has listed them, they are known
        } catch (const Common::IOException&) {
        }
    }
    EXPECT_TRUE(FindFamily("Arial", 400, false));
}
#endif

TEST(SystemFonts, MatchesByCharacterSetAndKind) {
    SystemFontRequest request;
    request.family = "No Such Family";
    request.pitch_and_family = SystemFontRequest::e_fixed_pitch;
    EXPECT_TRUE(GetMetrics(*Match(request), 1000).fixed_pitch);

    request.pitch_and_family = SystemFontRequest::e_swiss;
    for (const char* name : {"monospace", "Mono"}) {
        request.family = name;
        EXPECT_TRUE(GetMetrics(*Match(request), 1000).fixed_pitch) << name;
    }

    request.family = "Arial";
    request.char_set = SystemFontRequest::e_hangul;
    EXPECT_NE(Match(request), FindFamily("Arial", 400, false));
    EXPECT_TRUE(MatchCharacter(request, U'한'));
    EXPECT_EQ(MatchCharacter(request, 0xE0FFF), nullptr);
}

}  // namespace
}  // namespace vnx::Platform::SystemFonts
