#include <gtest/gtest.h>

#include "PDF/Annots/Visibility.h"
#include "PDF/OCG/InitialContext.h"
#include "Support/DocChecks.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(Annots, ShowWhereTheirFlagsAndLayersLetThem) {
    constexpr struct {
        const char *what, *entries;
        bool on_screen, on_paper;
    } cases[] = {
        {"plain",                  "",                   true,  false},
        {"printed, too",           "/F 4",               true,  true },
        {"hidden",                 "/F 6",               false, false},
        {"only printed",           "/F 36",              false, true },
        {"in a layer that is on",  "/F 4 /OC 5 0 R",     true,  true },
        {"in a layer that is off", "/F 4 /OC 6 0 R",     false, false},
        {"marked as taken away",   "/F 4 /removed true", false, false},
    };
    for (const auto& c : cases) {
        auto objects = OnePage("", "", {"/Type /OCG", "/Type /OCG"},
                               "/Annots [<</Subtype /Text /Rect [0 0 20 20] " + std::string(c.entries) + ">>]");
        objects[0] += " /OCProperties <</OCGs [5 0 R 6 0 R] /D <</OFF [6 0 R]>>>>";
        const auto doc = MakeDoc(objects);
        const Annot annot(doc->GetPage(1).GetAnnot(0));
        const auto layers = OCG::MakeInitialContext(doc->GetSDFDoc());
        EXPECT_EQ(IsShown(annot, layers.get()), c.on_screen) << c.what;
        EXPECT_EQ(IsShown(annot, layers.get(), /*on_paper=*/true), c.on_paper) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF::Annots
