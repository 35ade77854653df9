#include "PDF/Annots/FileAttachment.h"
#include "PDF/Annots/Sound.h"
#include "PDF/Annots/Text.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;
using namespace std::string_literals;

TEST(IconAppearance, IsChosenColoredAndTurned) {
    const struct {
        const char *entries, *page, *drawn;
    } cases[] = {
  // clang-format off
        {"/Text",                               "",             "{1 1 1 rg 0 G 0 i 0.61 w 4 M 0 j"},
        {"/Text /Name /Circle /C [0.5]",        "/Rotate 45",   "{0.5 0.5 0.5 rg 0 G 0 i 0.61 w 4 M 0 j"},
        {"/Text /Name /Insert /C [1 0 0]",      "/Rotate 90",   "{q 0 1 -1 0 20 0 cm 1 0 0 rg 0 G 0 i 0.59 w 4 M 0 j"},
        {"/Text /F 16",                         "/Rotate 90",   "{1 1 1 rg"},
        {"/Sound /C [1 0 0]",                   "",             "0.35 v S 1 0 0 rg  1 j"},
        {"/Sound /Name /Mic",                   "",             "1.45 12.13 m"},
        {"/FileAttachment",                     "",             "6.63 6.35 m"},
        {"/FileAttachment /Name /Graph /C [0]", "",             "h B 0 0 0 rg 8.89 1.90 m"},
  // clang-format on
    };
    for (const auto& c : cases) {
        const Annotated made("/Rect [0 0 30 30] /AP <</N 6 0 R>> /Subtype "s + c.entries,
                             {Stream("/Filter /ASCIIHexDecode", ">")}, c.page);
        EXPECT_THAT(Refreshed(made.annot), HasSubstr(c.drawn)) << c.entries;
        EXPECT_EQ(made.Entry("AP") + made.Entry("Rect"), "<</N 6R>>[0 0 30 30]");
        EXPECT_EQ(Describe(*made.annot.GetAppearance()->FindObj("BBox")), "[0 0 20 20]");
    }
}

TEST(Text, KeepsItsIconAndState) {
    SDF::SDFDoc doc;
    Text note = Text::Create(doc, {0, 0, 20, 20}, "words");
    EXPECT_EQ(note.GetIcon(), Text::e_Note);
    note.SetIcon("Circle");
    EXPECT_EQ(note.GetIcon(), Text::e_Unknown);
    note.SetIcon(static_cast<Text::Icon>(12));
    EXPECT_STREQ(note.GetIconName(), "Unknown");

    note.SetState("");
    EXPECT_EQ(note.GetState(), UString("None"));
    note.SetStateModel("Marked");
    note.SetState("");
    EXPECT_EQ(note.GetState(), UString("Marked"));
}

TEST(Text, HasAnIconOfUsualSizeInPlaceOfAWindowOrAPoint) {
    constexpr struct {
        const char *rect, *shown;
    } cases[] = {
        {"[10 80 210 180]", "[10 160 30 180]"},
        {"[10 80 12 83]",   "[10 63 30 83]"  },
        {"[10 80 18 88]",   "[10 80 18 88]"  },
        {"[10 80 10 80]",   "[10 80 10 80]"  }, // meant to be out of sight
    };
    for (const auto& [rect, shown] : cases) {
        Annotated made("/Subtype /Text /Rect "s + rect);
        made.annot.RefreshAppearance(/*prepare=*/true);
        EXPECT_EQ(made.Entry("Rect"), shown) << rect;
    }
}

TEST(Sound, IsASpeakerUnlessItNamesAnotherIcon) {
    Annotated<Sound> made("");
    EXPECT_EQ(made.annot.GetIcon(), Sound::e_Speaker);
    EXPECT_EQ(made.annot.GetIconName(), nullptr);
    made.annot.SetIcon("Drum");
    EXPECT_EQ(made.annot.GetIcon(), Sound::e_Unknown);
    EXPECT_EQ(Sound::Create(made.doc->GetSDFDoc(), {}, Sound::e_Mic).GetIcon(), Sound::e_Mic);
}

TEST(FileAttachment, GivesItsFileBack) {
    const TempFolder folder;
    const UString path = UString::FromUtf8(folder.Write("in.txt", "attached")), out = UString::FromUtf8(folder / "out");
    SDF::SDFDoc doc;
    FileAttachment attachment = FileAttachment::Create(doc, {}, path, FileAttachment::e_Tag);
    attachment.SetFileSpec(FileSpec());
    EXPECT_EQ(attachment.GetContents(), "in.txt");  // nobody need know where it lay
    EXPECT_STREQ(attachment.GetIconName(), "Tag");
    EXPECT_TRUE(attachment.Export(out));
    EXPECT_EQ(ReadFile(folder / "out"), "attached");
    EXPECT_FALSE(Annotated<FileAttachment>("").annot.Export(out));
}

TEST(FileAttachment, AnUnknownIconIsRefusedButShown) {
    Annotated made("/Subtype /FileAttachment /Name /GraphPushPin");
    EXPECT_FAILS(made.annot.RefreshAppearance(), "invalid enum value");
    made.annot.RefreshAppearance(true);
    EXPECT_TRUE(made.annot.GetAppearance());
}

}  // namespace
}  // namespace vnx::PDF::Annots
