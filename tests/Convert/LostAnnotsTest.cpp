#include "Convert/LostAnnots.h"
#include "SDF/Damage.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(LostAnnots, TellsOfLinksThatDontComeAlong) {
    const struct {
        const char *what, *link;
        bool is_lost;
    } cases[] = {
        {"to a page",         "/Dest [3 0 R /Fit]",                   false},
        {"to an address",     "/A <</S /URI /URI (https://a.test)>>", true },
        {"to another file",   "/A <</S /GoToR /F (b.pdf) /D [0]>>",   true },
        {"that does nothing", "",                                     false},
        {"that is hidden",    "/F 2 /A <</S /Launch /F (b.pdf)>>",    false},
    };
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage("", "", {"/Subtype /Link /Rect [9 9 99 99] "s + c.link}, "/Annots [5 0 R]"));
        convert_detail::NoteLostLinks(*doc, {Action::e_GoTo});
        EXPECT_EQ(SDF::GetDamageNotes(doc->GetSDFDoc()).size(), c.is_lost ? 1u : 0u) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
