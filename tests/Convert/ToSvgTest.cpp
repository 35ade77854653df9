#include <gmock/gmock.h>

#include "Convert/Convert.h"
#include "PDF/Bookmark.h"
#include "PDF/Destination.h"
#include "SDF/Damage.h"
#include "SDF/ObjSet.h"
#include "Support/Bytes.h"
#include "Support/DrawingChecks.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST(ConvertToSvg, NamesFilesAndListsThem) {
    const auto doc = MakeTextDoc({Lines("ONE"), Lines("TWO")}, "/Rotate 90 /CropBox [0 0 100 200]");
    doc->GetDocInfo().SetTitle(u"A&B 😀 \u0001");
    Bookmark bookmark = Bookmark::Create(*doc, u"Two");
    doc->AddRootBookmark(bookmark);
    bookmark.SetAction(Action::CreateGoto(Destination::CreateFit(doc->GetPage(2))));
    const TempFolder folder;
    Convert::ToSvg(*doc, UString::FromUtf8(folder / "Plan #3 & Söhne.svg"));

    const std::string index = ReadFile(folder / "Plan #3 & Söhne.xml");
    EXPECT_THAT(index,
                AllOf(HasSubstr("<doc name=\"Plan #3 &amp; S&#xF6;hne\" ext=\"svg\">"), HasSubstr("A&amp;B &#x1F600; "),
                      HasSubstr("<page id=\"2\" href=\"Plan%20%233%20%26%20S%C3%B6hne-2.svg\" width=\"200.0000\""),
                      HasSubstr("<thumb href=\"Plan%20%233%20%26%20S%C3%B6hne-2_thumb.jpg\"/>"),
                      HasSubstr("goto=\"2\" href=\"Plan%20%233")));
    for (const char* name : {"Plan #3 & Söhne.xml", "Plan #3 & Söhne-1.svg"})
        EXPECT_EQ(RunProgram({"xmllint", "--noout", folder / name}).errors, "");
    EXPECT_THAT(ReadFile(folder / "Plan #3 & Söhne-1.svg"), HasSubstr("href=\"Plan%20%233%20%26%20S%C3%B6hne.css\""));
}

TEST(ConvertToSvg, FlattensACopyOnly) {
    const auto doc = MakeDoc(OnePage(
        "/G gs 0 0 50 50 re f BT /F 9 Tf (word) Tj ET",
        "/ExtGState <</G <</BM /Multiply>> >> /Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >>"));
    SDF::ObjSet objects;
    SDF::Obj* options = objects.CreateDict();
    const TempFolder folder;
    const auto make = [&] {
        Convert::ToSvg(doc->GetPage(1), UString::FromUtf8(folder / "out.svg"), options);
        return ReadFile(folder / "out.svg");
    };
    EXPECT_THAT(make(), AllOf(HasSubstr("<image"), HasSubstr(">word<")));
    EXPECT_FALSE(doc->IsModified());
    options->PutName("FLATTEN_CONTENT", "OFF");
    EXPECT_THAT(make(), AllOf(Not(HasSubstr("<image")), HasSubstr("M0 0"), HasSubstr(">word<")));
}

TEST(ConvertToSvg, PlansStaySharp) {
    const auto convert = [](const std::string& start) {
        const auto doc = MakeDoc(OnePage(start + Repeated("0 0 m 2000 2000 l S ", 10'001),
                                         "/ExtGState <</G <</BM /Multiply>> >>", {}, "/MediaBox [0 0 2384 3370]"));
        const TempFolder folder;
        Convert::ToSvg(*doc, UString::FromUtf8(folder / "out.svg"));
        return std::pair(ReadFile(folder / "out.svg").find("<image") != std::string::npos, NotesOf(*doc));
    };
    EXPECT_EQ(convert(""), std::pair(false, std::string()));
    const auto [is_picture, notes] = convert("/G gs ");
    EXPECT_TRUE(is_picture);
    EXPECT_THAT(notes, AllOf(HasSubstr("page 1"), HasSubstr(" dpi: "), HasSubstr("MAX_IMAGE_PIXELS")));
}

TEST(ConvertToSvg, LeavesBrowsersNothingToTurnPhotosBy) {
    const std::string photo = Python(
        "exif = Image.Exif(); exif[274] = 6\n"
        "out(written(Image.new('RGB', (8, 4)), 'JPEG', exif=exif))");
    ASSERT_THAT(photo, HasSubstr("Exif"));
    const auto doc = MakeDoc(OnePage("90 0 0 45 5 5 cm /I Do", "/XObject <</I 5 0 R>>",
                                     {Stream("/Subtype /Image /Width 8 /Height 4 /BitsPerComponent 8 /ColorSpace "
                                             "/DeviceRGB /Filter /DCTDecode",
                                             photo)}));
    const TempFolder folder;
    Convert::ToSvg(doc->GetPage(1), UString::FromUtf8(folder / "out.svg"));
    Convert::ToHtml(*doc, UString::FromUtf8(folder / "flow"), {.reflow = true});
    for (const char* copy : {"out_img1.jpg", "flow/images/i0.jpeg"})
        EXPECT_THAT(ReadFile(folder / copy), AllOf(HasSubstr("JFIF"), Not(HasSubstr("Exif")))) << copy;
}

TEST(ConvertToSvg, NotesWhatIsMissing) {
    const auto doc = MakeTextDoc({Lines("ONE"), "BI /W 9 /H 9 ID xEI Q BT /F 10 Tf 10 50 Td (TWO) Tj ET"});
    const TempFolder folder;
    Convert::ToSvg(*doc, UString::FromUtf8(folder / "out.svg"));
    EXPECT_THAT(ReadFile(folder / "out-2.svg"), HasSubstr(">TWO<"));
    const auto notes = SDF::GetDamageNotes(doc->GetSDFDoc());
    ASSERT_FALSE(notes.empty());
    EXPECT_EQ(notes[0].page, 2);
    EXPECT_FAILS(Convert::ToSvg(*std::make_unique<PDFDoc>(), UString::FromUtf8(folder / "out.svg")),
                 "There is no page");
}

}  // namespace
}  // namespace vnx::PDF
