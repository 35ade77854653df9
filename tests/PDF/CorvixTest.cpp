#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

#include "PDF/Corvix.h"
#include "PDF/PDFDraw.h"
#include "SDF/Security/StdSecurityHandler.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"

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

/// Encrypts, opens, converts colours and draws.
void UseTheLibrary(SDF::StdSecurityHandler::AlgorithmType algorithm) {
    const auto doc = MakeDoc({"/Type /Catalog /Pages 2 0 R", "/Type /Pages /Count 1 /Kids [3 0 R]",
                              "/Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Resources <<>>"});
    Corvix::SetColorManagement(Corvix::e_lcms);
    auto handler = std::make_unique<SDF::StdSecurityHandler>(algorithm);
    handler->ChangeUserPassword("secret");
    doc->SetSecurityHandler(std::move(handler));
    const char* bytes = nullptr;
    size_t size = 0;
    doc->Save(bytes, size);
    PDFDoc copy(std::span(reinterpret_cast<const uint8_t*>(bytes), size));
    if (!copy.InitStdSecurityHandler("secret") || !PDFDraw().GetBitmap(copy.GetPage(1)).pixels)
        std::abort();
}

TEST(Corvix, WorksUntilTheProcessHasEnded) {
    const auto exit_at_work = [] {
        // Stands for a thread that nobody stops. It needs what is there by then, and more.
        std::atexit([] { std::thread(&UseTheLibrary, SDF::StdSecurityHandler::e_AES_256).join(); });
        UseTheLibrary(SDF::StdSecurityHandler::e_AES);
        std::exit(0);
    };
    EXPECT_EXIT(exit_at_work(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace vnx::PDF
