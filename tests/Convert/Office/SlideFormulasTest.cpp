#include <regex>

#include "Convert/Convert.h"
#include "Convert/Office/FormulaTexts.h"
#include "Convert/Office/SlideFormulas.h"
#include "PDF/PDFDoc.h"
#include "SDF/Damage.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/MakeXps.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

std::string Letters(const std::string& text) { return "<m:r><m:t>" + text + "</m:t></m:r>"; }

std::string Formula(const std::string& parts) { return "<a14:m><m:oMath>" + parts + "</m:oMath></a14:m>"; }

/// A slide with that in a box, for programs that know formulas.
std::string MakeSlide(const std::string& paragraphs, const std::string& fallback = "") {
    return R"(<p:sld xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"
xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"
xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"
xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"
xmlns:a14="http://schemas.microsoft.com/office/drawing/2010/main"
xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/>
<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/><mc:AlternateContent><mc:Choice Requires="a14"><p:sp><p:nvSpPr>
<p:cNvPr id="2" name=""/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="500000" y="500000"/>
<a:ext cx="6000000" cy="900000"/></a:xfrm><a:prstGeom prst="rect"/></p:spPr><p:txBody><a:bodyPr/>)" +
           paragraphs + "</p:txBody></p:sp></mc:Choice>" + fallback +
           "</mc:AlternateContent></p:spTree></p:cSld></p:sld>";
}

std::string MakeDeck(const std::string& slide) {
    // clang-format off
    return MakePackage({
        {"[Content_Types].xml", R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml"
ContentType="application/vnd.openxmlformats-officedocument.presentationml.slide+xml"/><Override PartName="/ppt/presentation.xml"
ContentType="application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml"/></Types>)"},
        {"_rels/.rels", R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
<Relationship Id="a" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"
Target="ppt/presentation.xml"/></Relationships>)"},
        {"ppt/presentation.xml", R"(<p:presentation xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"
xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><p:sldIdLst><p:sldId id="256" r:id="a"/>
</p:sldIdLst><p:sldSz cx="9144000" cy="6858000"/></p:presentation>)"},
        {"ppt/_rels/presentation.xml.rels", R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
<Relationship Id="a" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/slide"
Target="slides/slide1.xml"/></Relationships>)"},
        {"ppt/slides/slide1.xml", slide},
    });
    // clang-format on
}

TEST(SlideFormulas, StandInTheTextAroundThem) {
    if (RunProgram({"which", "soffice"}).status != 0)
        GTEST_SKIP() << "there is no LibreOffice";
    const std::string so = "<a:r><a:t>so</a:t></a:r>";
    const std::string fraction =
        Formula("<m:f><m:num>" + Letters("a+b") + "</m:num><m:den>" + Letters("c") + "</m:den></m:f>");
    const std::string choice =
        R"(<mc:AlternateContent><mc:Choice Requires="a14">)" + fraction + "</mc:Choice></mc:AlternateContent>";
    const std::pair<std::string, std::string> boxes[] = {
        {"<a:p>" + so + fraction + "</a:p>",                    "so(a+b)/c"},
        {"<a:p>" + so + choice + "</a:p>",                      "so(a+b)/c"},
        {R"(<a:p><a:pPr rtl="1"/>)" + fraction + so + "</a:p>", "(a+b)/cso"},
        {"<a:p>" + Formula(Letters("K=2")) + "</a:p>",          "K=2"      },
    };
    const TempFolder folder;
    for (const auto& [box, text] : boxes) {
        const std::string deck = folder.Write("deck.pptx", MakeDeck(MakeSlide(box)));
        const auto doc = GetPDFDocFromFilename(UString::FromUtf8(deck));
        EXPECT_TRUE(SDF::GetDamageNotes(doc->GetSDFDoc()).empty());
        std::string words = CheckedWords(SaveIn(folder, *doc));
        std::erase(words, ' ');
        EXPECT_EQ(words, text);
    }
}

TEST(SlideFormulas, AreWrittenOnOneLine) {
    const auto pack = [](const std::string& name, const std::string& parts) {
        return "<m:" + name + ">" + parts + "</m:" + name + ">";
    };
    const auto e = [&](const std::string& text) { return pack("e", Letters(text)); };
    const std::string power = pack("sSup", e("x") + pack("sup", Letters("10"))),
                      half = pack("f", pack("num", Letters("1")) + pack("den", Letters("2")));
    // clang-format off
    const std::pair<std::string, std::string> formulas[] = {
        {Letters("𝛼&lt;𝑥") + power, "α&lt;xx^{10}"},
        {pack("sSup", e("e") + pack("sup", Letters("−") + power + half)), "e^{−x^10 1/2 }"},
        {pack("f", pack("num", Letters("dx")) + pack("den", power)), " (dx)/(x^{10}) "},
        {pack("f", R"(<m:fPr><m:type m:val="noBar"/></m:fPr>)" + pack("num", Letters("n")) + pack("den", Letters("k"))), "n; k"},
        {pack("rad", pack("deg", Letters("3")) + e("x+1")) + pack("rad", "<m:deg/>" + e("2")), "^{3}√(x+1)√(2)"},
        {pack("nary", R"(<m:naryPr><m:chr m:val="∑"/></m:naryPr>)" + pack("sub", Letters("i=1")) + "<m:sup/>" + e("i")), "∑_{i=1}i"},
        {pack("d", R"(<m:dPr><m:begChr m:val="{"/><m:endChr m:val=""/></m:dPr>)" +
                   pack("e", pack("m", pack("mr", e("1") + e("2")) + pack("mr", e("3") + e("4"))))), "{1 2; 3 4"},
        {pack("d", e("a") + e("b")), "(a|b)"},
        {pack("bar", R"(<m:barPr><m:pos m:val="top"/></m:barPr>)" + e("a&lt;b")) + e("c"), "a̅&lt;̅b̅c"},
        {pack("acc", R"(<m:accPr><m:chr m:val="⃗"/></m:accPr>)" + e("v")), "v⃗"},
        {pack("func", pack("fName", pack("limLow", e("max") + pack("lim", Letters("x")))) + e("f")), "max_{x} f"},
        {pack("groupChr", R"(<m:groupChrPr><m:chr m:val="→"/></m:groupChrPr>)" + e("f")), "f→"},
        {pack("eqArr", e("a&amp;=b") + e("&amp;=c")), "a=b; =c"},
        {pack("phant", R"(<m:phantPr><m:show m:val="0"/></m:phantPr>)" + e("a")) + Letters("b"), "b"},
    };
    const std::pair<const char*, const char*> readable[] = {
        {R"(<a:rPr baseline="30000"/><a:t>([^<]*))", "^{$1}"}, {R"(<a:rPr baseline="-25000"/><a:t>([^<]*))", "_{$1}"},
        {"<[^>]*>|\n|\u200E", ""}, {R"(\}[_^]\{)", ""}, {"\u2009", " "},
    };
    // clang-format on
    for (const auto& [formula, expected] : formulas) {
        const std::string slide = MakeSlide("<a:p><a:r><a:t>so</a:t></a:r>" + Formula(formula) + "</a:p>");
        std::string text = convert_detail::WriteFormulasIntoText(slide);
        for (const auto& [markup, sign] : readable)
            text = std::regex_replace(text, std::regex(markup), sign);
        EXPECT_EQ(text, "so" + expected);
    }
}

TEST(SlideFormulas, AreReadInPlaceOfTheirPictures) {
    const std::string formula = Formula(Letters("x")), picture = "<mc:Fallback><p:sp/></mc:Fallback>";
    const struct {
        const char* what;
        std::string text, fallback;
        bool is_read;
    } cases[] = {
        {"in text",                          "<a:r><a:t>so</a:t></a:r>", picture,          true },
        {"alone",                            "",                         picture,          false},
        {"alone, without a picture",         "",                         "",               true },
        {"alone, with nothing in its place", "",                         "<mc:Fallback/>", true },
    };
    for (const auto& c : cases) {
        const std::string slide = MakeSlide("<a:p>" + c.text + formula + "</a:p>", c.fallback);
        EXPECT_EQ(convert_detail::WriteFormulasIntoText(slide).find("\"a14\"") == slide.npos, c.is_read) << c.what;
    }
}

TEST(SlideFormulas, AreReportedWhereTheyMayBeMissing) {
    const std::string text = "<a:p><a:r><a:t>so</a:t></a:r>" + Formula(Letters("x")) + "</a:p>", blanks(50 << 20, ' ');
    const struct {
        const char* what;
        std::string slide;
        bool is_copied, may_lack_formulas;
    } cases[] = {
        {"a formula",                 MakeSlide(text),                               true,  false},
        {"a video of the deck's own", MakeSlide("<a:videoFile r:link='a'/>" + text), true,  false},
        {"a picture beside the deck", MakeSlide("<a:blip r:link='a'/>" + text),      false, true },
        {"more text than a deck has", MakeSlide(text + blanks),                      false, true },
        {"a formula without an end",  MakeSlide(text + "<a:p>" + Formula("<m:e>")),  false, true },
        {"a picture alone",           MakeSlide("<a:p><a:blip r:link='a'/></a:p>"),  false, false},
    };
    for (const auto& c : cases) {
        const SDF::PrivateFolder folder;
        const auto copy = convert_detail::KeepFormulaTexts(folder, "/deck.pptx", MakeDeck(c.slide));
        EXPECT_EQ(copy.path != "/deck.pptx", c.is_copied) << c.what;
        EXPECT_EQ(copy.may_lack_formulas, c.may_lack_formulas) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
