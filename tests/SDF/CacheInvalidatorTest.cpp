#include <gtest/gtest.h>

#include "SDF/CacheInvalidator.h"
#include "SDF/DocImpl.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

std::unique_ptr<SDFDoc> MakePages() {
    return Test::MakeSDFDoc({"/Pages 2 0 R", "/Type /Pages /Kids [3 0 R 4 0 R] /Resources 7 0 R",
                             "/Type /Page /Parent 2 0 R /Contents 5 0 R /MediaBox [0 0 9 9] /Annots [6 0 R]",
                             "/Type /Page /Parent 2 0 R", Test::Stream("", ""), "/P 3 0 R", ""});
}

TEST(CacheInvalidator, KnowsWhichChangesTouchAPage) {
    const struct {
        const char* what;
        void (*change)(SDFDoc&);
        bool spoils_list, spoils_thumbnail;
    } cases[] = {
  // clang-format off
        {"its content", [](SDFDoc& d) { d.GetObj(5)->SetStreamData(nullptr, 0); }, true, true},
        {"a number in its box", [](SDFDoc& d) { d.GetObj(3)->FindObj("MediaBox")->GetAt(2)->SetNumber(5); }, true,
         true},
        {"its rotation", [](SDFDoc& d) { d.GetObj(3)->PutNumber("Rotate", 90); }, false, true},
        {"new annotations", [](SDFDoc& d) { d.GetObj(3)->PutArray("Annots"); }, false, false},
        {"an annotation less", [](SDFDoc& d) { d.GetObj(3)->FindObj("Annots")->EraseAt(0); }, false, false},
        {"an annotation", [](SDFDoc& d) { d.GetObj(6)->PutNull("X"); }, false, false},
        {"what it inherits", [](SDFDoc& d) { d.GetObj(7)->PutNull("X"); }, true, true},
        {"the page count",
         [](SDFDoc& d) {
             d.GetObj(2)->PutNumber("Count", 1);
             d.GetObj(2)->FindObj("Kids")->EraseAt(1);
         },
         false, false},
        {"another page", [](SDFDoc& d) { d.GetObj(4)->PutNull("X"); }, false, false},
        {"its content freed", [](SDFDoc& d) { d.GetImpl().FreeObj(d.GetObj(5)); }, true, true},
        {"the page freed", [](SDFDoc& d) { d.GetImpl().FreeObj(d.GetObj(3)); }, true, true},
  // clang-format on
    };
    for (const auto& c : cases) {
        const auto doc = MakePages();
        doc->GetObj(3)->PutNull("BeforeAnyKey");
        DispCacheIdentifier list(doc->GetObj(3));
        ThumbCacheIdentifier thumbnail(doc->GetObj(3));
        c.change(*doc);
        for (int check = 0; check < 2; ++check) {
            EXPECT_EQ(list.IsInvalid(), c.spoils_list) << c.what;
            EXPECT_EQ(thumbnail.IsInvalid(), c.spoils_thumbnail) << c.what;
        }
    }
}

TEST(CacheInvalidator, KeysMayOutliveTheirDocument) {
    auto doc = MakePages();
    ThumbCacheIdentifier key(doc->GetObj(3));
    doc.reset();
    EXPECT_TRUE(key.IsInvalid());
}

}  // namespace
}  // namespace vnx::SDF
