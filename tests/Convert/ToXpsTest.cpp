#include <gmock/gmock.h>

#include "Convert/Convert.h"
#include "PDF/Annots/Square.h"
#include "SDF/Damage.h"
#include "SDF/ObjSet.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/FullDisk.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"
#include "Support/XpsChecks.h"
#include "XPS/FixedPageReader.h"
#include "XPS/Package.h"

namespace vnx::PDF {
namespace {

using namespace Test;

std::vector<std::string> FindLinks(const std::string& path) {
    xps::Package package(UString::FromUtf8(path));
    std::vector<std::string> links;
    for (const xps::PageContent& page : package.GetPages()) {
        xps::FixedPageReader reader(package, page);
        while (const xps::Element* element = reader.GetNext())
            if (!element->navigate_uri.empty())
                links.push_back(element->navigate_uri);
    }
    return links;
}

TEST(ConvertToXps, LinksAddressesInACopyOnly) {
    const auto doc = MakeTextDoc({Lines("see http://www.example.com/a today")});
    SDF::ObjSet objects;
    SDF::Obj* options = objects.CreateDict();
    const TempFolder folder;
    const std::string path = folder / "Plan #3 & Söhne.xps";
    Convert::ToXps(*doc, UString::FromUtf8(path), options);
    EXPECT_EQ(FindLinks(path).size(), 0u);
    options->PutBool("URL_LINKS", true);
    Convert::ToXps(*doc, UString::FromUtf8(path), options);
    EXPECT_EQ(FindLinks(path), std::vector<std::string>{"http://www.example.com/a"});
    EXPECT_FALSE(doc->IsModified());
}

TEST(ConvertToXps, HasTheSizeOnPaper) {
    const TempFolder folder;
    const UString path = UString::FromUtf8(folder / "out.xps");
    Convert::ToXps(*MakeDoc(OnePage("0 0 30 15 re f", "", {}, "/MediaBox [0 0 72 36] /UserUnit 2")), path);
    EXPECT_EQ(xps::Package(path).GetPages()[0].width, 192);
    RunProgram({"mutool", "convert", "-o", folder / "out.pdf", folder / "out.xps"});
    const std::string pixels = PeerPixels(folder / "out.pdf");  // 144 by 72
    ASSERT_EQ(pixels.size(), 144u * 72);
    EXPECT_LT(static_cast<uint8_t>(pixels[71 * 144 + 58]), 9);  // the bar is 60 by 30
    EXPECT_GT(static_cast<uint8_t>(pixels[71 * 144 + 62]), 250);
}

TEST(ConvertToXps, ShowsCommentsAsOnTheScreenOrOnPaper) {
    const auto doc = MakeTextDoc({Lines("word")});
    for (const bool is_printed : {false, true}) {
        const double x = is_printed ? 100 : 200;
        Annots::Square square = Annots::Square::Create(doc->GetSDFDoc(), Rect(x, 100, x + 50, 150));
        square.SetColor(is_printed ? ColorPt(1, 0, 0) : ColorPt(0, 0, 1), 3);
        square.SetFlag(Annot::e_print, is_printed);
        square.RefreshAppearance();
        doc->GetPage(1).AnnotPushBack(square.GetSDFObj());
    }
    const TempFolder folder;
    const auto count_elements = [&](bool print_mode) {
        const UString path = UString::FromUtf8(folder / "out.xps");
        Convert::ToXps(*doc, path, {.print_mode = print_mode});
        xps::Package package(path);
        xps::FixedPageReader reader(package, package.GetPages()[0]);
        int count = 0;
        while (reader.GetNext())
            ++count;
        return count;
    };
    EXPECT_GT(count_elements(false), count_elements(true));
}

TEST(ConvertToXps, WritesStandInsAndNamesWhatFailed) {
    const auto doc = MakeDoc(
        OnePage("q 9 0 0 9 0 0 cm /I Do Q BT /F 9 Tf (word) Tj ET",
                "/XObject <</I 5 0 R>> /Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Courier>> >>",
                {Stream("/Type /XObject /Subtype /Image /Width 8 /Height 8 /BitsPerComponent 8 /ColorSpace /DeviceRGB "
                        "/Filter /JPXDecode",
                        "no image")}));
    const TempFolder folder;
    Convert::ToXps(*doc, UString::FromUtf8(folder / "out.xps"));
    CheckXps(folder / "out.xps");
    const auto notes = SDF::GetDamageNotes(doc->GetSDFDoc());
    ASSERT_FALSE(notes.empty());
    EXPECT_EQ(notes.back().element, "image");
    EXPECT_EQ(notes.back().page, 1);
}

TEST(ConvertToXps, KeepsTheOldFileWhenTheDiskIsFull) {
    const auto doc = MakeTextDoc({Lines("ONE")});
    const TempFolder folder;
    const std::string path = folder / "out.xps";
    Convert::ToXps(*doc, UString::FromUtf8(path));
    const std::string old = ReadFile(path);
    {
        const FullDisk full(1000);
        EXPECT_ANY_THROW(Convert::ToXps(*doc, UString::FromUtf8(path)));
    }
    EXPECT_EQ(ReadFile(path), old);
    EXPECT_FAILS(Convert::ToXps(*std::make_unique<PDFDoc>(), UString::FromUtf8(path)), "There is no page");
}

}  // namespace
}  // namespace vnx::PDF
