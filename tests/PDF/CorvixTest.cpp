#include <gtest/gtest.h>

#include "PDF/Corvix.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(Corvix, CompletesTheResourcesPath) {
    const std::pair<const char*, const char*> cases[] = {
        {"",             "corvix.res"   },
        {"a",            "a/corvix.res" },
        {"a\\",          "a\\corvix.res"},
        {"a/corvix.res", "a/corvix.res" }
    };
    for (const auto& [given, recorded] : cases) {
        EXPECT_TRUE(Corvix::SetResourcesPath(given));
        EXPECT_EQ(Corvix::GetResourcesPath(), recorded);
    }
    EXPECT_FALSE(Corvix::SetResourcesPath("none"));
}

TEST(Corvix, GivesTheTemporaryPathAsItWasSet) {
    const TempFolder folder;
    Corvix::SetTempPath(folder.GetPath().c_str());
    EXPECT_EQ(Corvix::GetSystemTempPath(), folder.GetPath().c_str());
    Corvix::SetTempPath({});
    EXPECT_TRUE(Corvix::GetSystemTempPath().View().ends_with(u'/'));
}

TEST(Corvix, RefusesFilesThatItCannotUse) {
    const TempFolder folder;
    const UString junk = folder.Write("junk", "no profile").c_str(), missing = (folder / "missing").c_str();
    EXPECT_FALSE(Corvix::AddFontSubst("Any", missing));
    EXPECT_FALSE(Corvix::AddFontSubst(Corvix::e_Japan1, missing));

    Corvix::SetColorManagement(Corvix::e_lcms);
    EXPECT_FAILS(Corvix::SetDefaultDeviceRGBProfile(missing), "Unable to open file");
    EXPECT_FAILS(Corvix::SetDefaultDeviceCMYKProfile(junk), "Bad profile");
    Corvix::SetColorManagement(Corvix::e_no_cms);
    EXPECT_NO_THROW(Corvix::SetDefaultDeviceRGBProfile(missing));
}

}  // namespace
}  // namespace vnx::PDF
