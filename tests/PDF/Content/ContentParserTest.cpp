#include <gtest/gtest.h>

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/DispCache/DispCache.h"
#include "SDF/Damage.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;

/// Each decoder makes 64 times as much of what it gets: a gigabyte in all, and more.
const std::string endless = Stream(
    "/Filter [/AHx /RunLengthDecode /RunLengthDecode /RunLengthDecode /RunLengthDecode /RunLengthDecode]", "8181>");

TEST(ContentParser, StopsDecodingWhenItIsCancelled) {
    for (const bool is_recorded : {false, true})
        for (const std::string& content : {endless, std::string("[5 0 R 5 0 R]")}) {
            std::vector<std::string> objects = OnePage("", "", {endless});
            objects[3] = content;
            const auto doc = MakeDoc(objects);
            if (is_recorded)
                DispCache::Enable(doc->GetSDFDoc(), 1 << 30, false);
            const auto reader = ElementReaderImpl::CreateForDoc(doc->GetSDFDoc());
            Common::CancelFlag cancel = true;
            reader->SetCancelFlag(&cancel);
            reader->Begin(doc->GetPage(1));
            EXPECT_FALSE(reader->Next());
            EXPECT_TRUE(SDF::GetDamageNotes(doc->GetSDFDoc()).empty());
        }
}

TEST(ContentParser, NotesWhatTheResourcesLack) {
    const auto doc =
        MakeDoc(OnePage("/I Do /J Do /F 9 Tf /G 9 Tf /Helv 9 Tf", "/XObject <</I 5 0 R /J 6 0 R>> /Font <</F 9 0 R>>",
                        {Stream("/Subtype /Form /BBox [0 0 9 9]", "")}));
    ElementReaderImpl reader;
    reader.Begin(doc->GetPage(1));
    while (reader.Next()) {
    }
    std::string messages;
    for (const SDF::DamageNote& note : SDF::GetDamageNotes(doc->GetSDFDoc()))
        messages += note.message + '\n';
    EXPECT_EQ(messages, "The picture or form \"J\" is missing\nThe font \"F\" is missing\nThe font \"G\" is missing\n");
}

TEST(ContentParser, DoesNotPassOffCancelledContentAsAll) {
    const auto doc = MakeDoc(OnePage("0 0 9 9 re f"));
    ElementReaderImpl reader;
    Common::CancelFlag cancel = true;
    reader.SetCancelFlag(&cancel);
    reader.Begin(doc->GetPage(1));
    EXPECT_FALSE(reader.Next());
    cancel = false;
    EXPECT_THROW(reader.Next(), Common::IOException);
}

}  // namespace
}  // namespace vnx::PDF
