#include <gtest/gtest.h>

#include "Common/Exception.h"
#include "PDF/PDFDocInfo.h"
#include "SDF/SDFDoc.h"
#include "Support/MakeDoc.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Options = std::vector<std::string>;

const Options rc4 = {"--allow-weak-crypto", "--encrypt", "secret", "owner", "128", "--"};
const Options aes = {"--encrypt", "secret", "owner", "256", "--"};
const Options linearized_aes = {"--linearize", "--encrypt", "secret", "owner", "128", "--use-aes=y", "--"};

std::string Showing(const std::string& word) { return "BT /F 10 Tf 10 50 Td (" + word + ") Tj ET"; }

/// A titled page that shows "first", as another program writes it with object streams.
std::string WriteWithObjectStreams(const TempFolder& folder, Options options) {
    const auto objects = OnePage(Showing("first"), "/Font <</F 5 0 R>>",
                                 {"/Type /Font /Subtype /Type1 /BaseFont /Courier", "/Title (Minutes)"});
    options.insert(options.begin(), {"qpdf", "--object-streams=generate"});
    options.insert(options.end(), {folder.Write("plain.pdf", MakeFile(objects, "/Info 6 0 R")), folder / "in.pdf"});
    EXPECT_EQ(RunProgram(options).status, 0);
    return folder / "in.pdf";
}

void AppendNewText(const std::string& path, const std::string& word) {
    PDFDoc doc{UString::FromUtf8(path)};
    ASSERT_TRUE(doc.InitStdSecurityHandler("secret"));
    const std::string content = Showing(word);
    doc.GetPage(1).GetSDFObj()->Put("Contents", doc.GetSDFDoc().CreateIndirectStream(AsBytes(content)));
    doc.Save(UString::FromUtf8(path), SDF::SDFDoc::e_incremental);
}

void ExpectSoundAfterSaving(const TempFolder& folder, const std::string& file, const std::string& word) {
    PDFDoc doc{AsBytes(file)};
    ASSERT_TRUE(doc.InitStdSecurityHandler("secret"));
    EXPECT_EQ(doc.GetDocInfo().GetTitle(), UString("Minutes"));
    const std::string saved = SaveIn(folder, doc);
    EXPECT_EQ(RunProgram({"qpdf", "--check", "--password=secret", saved}).status, 0);
    EXPECT_EQ(RunProgram({"pdftotext", "-upw", "secret", saved, "-"}).output, word + "\n\n\f");
}

std::string WithWrongStart(std::string file) {
    for (size_t at = 0; (at = file.find("startxref", at)) != std::string::npos;)
        for (at += 10; std::isdigit(file[at]); ++at)
            file[at] = '1';
    return file;
}

class RepairedFile : public testing::TestWithParam<Options> {
protected:
    TempFolder folder;
    std::string path = WriteWithObjectStreams(folder, GetParam());
};

TEST_P(RepairedFile, KeepsItsNewestContent) {
    ExpectSoundAfterSaving(folder, WithWrongStart(ReadFile(path)), "first");
    AppendNewText(path, "second");
    ExpectSoundAfterSaving(folder, WithWrongStart(ReadFile(path)), "second");
}

TEST_P(RepairedFile, MayHaveJunkBeforeItsHeader) {
    ExpectSoundAfterSaving(folder, std::string(100, 'j') + ReadFile(path), "first");
}

TEST_P(RepairedFile, NeedsNoRepairAfterAnUpdate) {
    for (const size_t junk : {0, 100, 2000}) {
        const std::string damaged = folder.Write("junk.pdf", std::string(junk, ' ') + WithWrongStart(ReadFile(path)));
        AppendNewText(damaged, "second");
        EXPECT_FALSE(PDFDoc(UString::FromUtf8(damaged)).GetSDFDoc().IsRepaired()) << junk;
    }
}

TEST_P(RepairedFile, IsNotSpoiledByReadingBeforeThePassword) {
    for (const std::string& file : {ReadFile(path), WithWrongStart(ReadFile(path))}) {
        PDFDoc doc{AsBytes(file)};
        try {
            doc.GetDocInfo().GetTitle();
        } catch (const Common::Exception&) {  // A locked document may refuse.
        }
        ASSERT_TRUE(doc.InitStdSecurityHandler("secret"));
        const std::string info = RunProgram({"pdfinfo", "-upw", "secret", SaveIn(folder, doc)}).output;
        EXPECT_NE(info.find("Minutes"), std::string::npos) << info;
    }
}

TEST_P(RepairedFile, MayGiveItsKeyLengthInBytes) {
    std::string file = ReadFile(path);
    const std::string_view entry = "/Standard /Length ";
    if (const size_t at = file.find(entry); at != std::string::npos)
        file.replace(at + entry.size(), 3, GetParam() == aes ? "32 " : "16 ");
    EXPECT_TRUE(PDFDoc(AsBytes(file)).InitStdSecurityHandler("secret"));
}

INSTANTIATE_TEST_SUITE_P(, RepairedFile, testing::Values(Options{}, rc4, aes, linearized_aes));

}  // namespace
}  // namespace vnx::PDF
