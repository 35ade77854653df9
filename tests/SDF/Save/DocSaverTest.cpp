#include <unistd.h>

#include <fstream>

#include "Platform/FileSystem.h"
#include "SDF/DocImpl.h"
#include "SDF/PrivateData.h"
#include "SDF/SaveSteps.h"
#include "SaveSupport.h"
#include "Support/FullDisk.h"

namespace vnx::SDF {
namespace {

using namespace vnx::Test;

class EachSaveMode : public testing::TestWithParam<size_t> {
protected:
    const uint32_t flags = save_modes[GetParam()].flags;
    const TempFolder folder;
};

INSTANTIATE_TEST_SUITE_P(DocSaver, EachSaveMode, testing::Range<size_t>(0, std::size(save_modes)),
                         [](const auto& test) {
                             std::string name = save_modes[test.param].name;
                             std::ranges::replace(name, ' ', '_');
                             return name;
                         });

TEST_P(EachSaveMode, TheDocumentLivesOnInItsNewFile) {
    const std::string path = folder.Write("book.pdf", BookFile());
    SDFLinarDoc doc = OpenPath(path);
    SetTitle(doc, "First");
    SaveAs(doc, path, flags);
    EXPECT_FALSE(doc.IsModified());
    EXPECT_EQ(doc.IsLinearized(), (flags & SDFDoc::e_linearized) != 0);
    EXPECT_NE(ReadPageContent(doc, 2).find("Page 3"), std::string::npos);

    // A font lies in an object stream now, where it has an index in place of a generation.
    const std::string saved = ReadFile(path);
    SetTitle(doc, "Second");
    doc.GetRoot()->FindObj("Pages")->PutBool("Touched", true);
    SaveAs(doc, path, SDFDoc::e_incremental);
    EXPECT_TRUE(ReadFile(path).starts_with(saved));
    EXPECT_TRUE(IsSoundBook(path, "Second"));

    SetTitle(doc, "Third");
    EXPECT_TRUE(IsSoundBook(folder.Write("again.pdf", SaveToText(doc, flags)), "Third"));
}

TEST_P(EachSaveMode, AFullDiskCostsNeitherTheFileNorTheChanges) {
    const std::string path = folder.Write("book.pdf", BookFile());
    SDFLinarDoc doc = OpenPath(path);
    SetTitle(doc, "Changed");
    doc.GetRoot()->Put("Big", doc.CreateIndirectStream(std::vector<uint8_t>(50'000, 'x')));
    {
        const FullDisk full_disk(20'000);
        EXPECT_FAILS(SaveAs(doc, path, flags), "An error occurred");
        EXPECT_FAILS(SaveAs(doc, folder / "other.pdf", flags), "An error occurred");
    }
    EXPECT_EQ(ReadFile(path), BookFile());
    EXPECT_EQ(Platform::ListFolder(folder.GetPath()).size(), 1u);
    EXPECT_EQ(doc.GetFileName(), UString::FromUtf8(path));
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, path, SDFDoc::e_incremental), "Changed"));
}

TEST_P(EachSaveMode, MendsAFileThatHadToBeRepaired) {
    SDFDoc original(AsBytes(BookFile()));
    SetTitle(original, "Packed");
    std::string file = SaveToText(original);
    file.replace(file.rfind("startxref") + 10, 2, "11");
    SDFLinarDoc doc(AsBytes(file));
    ASSERT_TRUE(doc.IsRepaired());
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, folder / "out.pdf", flags), "Packed"));
    EXPECT_FALSE(OpenPath(folder / "out.pdf").IsRepaired());
}

TEST_P(EachSaveMode, CountsOffsetsFromTheHeader) {
    SDFLinarDoc doc(AsBytes(std::string(99, 'x') + '\n' + BookFile()));
    SetTitle(doc, "Behind junk");
    SaveAs(doc, folder / "out.pdf", flags);
    SetTitle(doc, "Twice");
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, folder / "out.pdf", SDFDoc::e_incremental), "Twice"));
}

TEST(DocSaver, WritesNothingNewForAnUnchangedDocument) {
    const std::string file = MakeFile(Book(), "/ID [(a) (a)]");
    const auto doc = OpenSDFDoc(file);
    EXPECT_EQ(SaveToText(*doc), file);
    EXPECT_EQ(SaveToText(*doc, SDFDoc::e_incremental), file + '\n');
}

TEST(DocSaver, ReturnsTheUpdateAlone) {
    const auto doc = OpenSDFDoc(BookFile());
    SetTitle(*doc, "New");
    const std::string update = SaveToText(*doc, SDFDoc::e_incremental | 0x8000);
    EXPECT_TRUE(update.starts_with("\n11 0 obj\r<</Title (New)>>\rendobj\rxref\r0 1\r0000000000 65535 f\r\n11 1\r"))
        << update;
    EXPECT_EQ(GetTitle(*OpenSDFDoc(BookFile() + update)), "New");
}

TEST(DocSaver, OmitsTheTable) {
    const auto doc = MakeSDFDoc({"/FDF <<>>"}, "/ID [(a) (a)]");
    EXPECT_EQ(SaveToText(*doc, SDFDoc::e_omit_xref | SDFDoc::e_compatibility),
              "%PDF-1.7\r%\xE2\xE3\xCF\xD3\r\n1 0 obj\r<</FDF <<>>>>\rendobj\r"
              "trailer\r<</ID [(a) (a)]/Root 1 0 R/Size 2>>\r%%EOF\n");
}

TEST(DocSaver, RefusesToAppendToAFileThatAnotherProgramChanged) {
    const TempFolder folder;
    const std::string path = folder.Write("book.pdf", BookFile());
    SDFLinarDoc doc = OpenPath(path);
    SetTitle(doc, "Ours");
    std::ofstream(path, std::ios::app) << "% theirs\n";
    EXPECT_FAILS(SaveAs(doc, path, SDFDoc::e_incremental), "changed by another program");
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, path), "Ours"));
}

TEST_P(EachSaveMode, DoesNotSaveWhatIsLeftOfAFileThatWasCutShort) {
    const std::string path = folder.Write("book.pdf", BookFile());
    SDFLinarDoc doc = OpenPath(path);
    SetTitle(doc, "Ours");
    ASSERT_EQ(truncate(path.c_str(), 100), 0);
    EXPECT_FAILS(SaveToText(doc, flags), "changed by another program");
}

TEST(DocSaver, AnUpdateHoldsTheStandInsThatItMayReferTo) {
    const std::string file = MakeFile(Book(), "/ID [(a) (a)]");
    const auto doc = OpenSDFDoc(file);
    const Obj* blank = doc->GetImpl().GetPlaceholderPage();
    EXPECT_EQ(SaveToText(*doc, SDFDoc::e_incremental), file + '\n');
    doc->GetRoot()->Put("Blank", blank);
    EXPECT_TRUE(OpenSDFDoc(SaveToText(*doc, SDFDoc::e_incremental))->GetRoot()->FindDict("Blank"));
}

TEST(DocSaver, DoesNotAppendToTheFileThatASaveIntoMemoryLeftBehind) {
    const TempFolder folder;
    const std::string path = folder.Write("book.pdf", BookFile());
    SDFLinarDoc doc = OpenPath(path);
    SetTitle(doc, "In memory");
    SaveToText(doc);
    EXPECT_TRUE(IsSoundBook(SaveAs(doc, path, SDFDoc::e_incremental), "In memory"));
}

TEST(DocSaver, RemovesWhatTheTrailerDoesNotReach) {
    for (const uint32_t flags : {0, 1}) {
        const auto doc =
            MakeSDFDoc({"/Kept 2 0 R /Gone 5 0 R", "/Length 1", "/Other 4 0 R", "/Other 3 0 R", "(freed)"});
        doc->GetImpl().FreeObj(doc->GetObj(5));
        const auto saved = OpenSDFDoc(SaveToText(*doc, SDFDoc::e_remove_unused | flags));
        for (const SDFDoc* each : {doc.get(), saved.get()}) {
            EXPECT_TRUE(each->GetObj(2)->IsDict());
            EXPECT_TRUE(each->GetObj(3)->IsFree() && each->GetObj(4)->IsFree());
            EXPECT_TRUE(each->GetObj(5)->IsNull() && !each->GetObj(5)->IsFree()) << "still referred to";
        }
    }
}

TEST(DocSaver, WritesADamagedObjectAsNull) {
    const auto doc = MakeSDFDoc({"/Bad 2 0 R /Good 3 0 R", "[1 2 )", "(good)"});
    const auto saved = OpenSDFDoc(SaveToText(*doc, SDFDoc::e_compatibility));
    EXPECT_EQ(saved->GetRoot()->GetValue("Good")->GetStringView(), "good");
}

TEST(DocSaver, PacksAHundredObjectsAStreamButNoPages) {
    const auto doc = OpenSDFDoc(BookFile());
    Obj* items = doc->GetObj(13)->PutArray("Many");
    for (int i = 0; i < 4000; ++i)
        items->PushBack(doc->CreateIndirectNumber(i));
    const auto saved = OpenSDFDoc(SaveToText(*doc));
    EXPECT_EQ(saved->GetObj(13)->FindObj("Many")->GetAt(3999)->GetNumber(), 3999);
    EXPECT_EQ(saved->GetObj(static_cast<uint32_t>(saved->GetObj(13)->GetOffset()))->FindInt("N"), 100);
    EXPECT_EQ(saved->GetImpl().GetObj(3)->GetState(), Indirect::e_in_use);
}

TEST(DocSaver, RunsTheSaveStepsAndDropsThePrivateDictionary) {
    static std::vector<RecordedFont> recorded;
    AddSaveStep([](SDFDoc& doc) { recorded = GetRecordedFonts(doc); });
    const auto doc = OpenSDFDoc(BookFile());
    doc->GetObj(9)->PutArray("_Subst")->PushBackNumber(0x2'0000'0041);
    PutPrivateFontEntry(doc.get(), "used", doc->GetObj(9));
    PutPrivateFontEntry(doc.get(), "unused", doc->GetObj(10));
    EXPECT_EQ(SaveToText(*doc, SDFDoc::e_compatibility).find(e_private_dict_key), std::string::npos);
    ASSERT_EQ(recorded.size(), 1u);
    EXPECT_EQ(recorded[0].codes, std::set<uint64_t>{0x2'0000'0041});
}

}  // namespace
}  // namespace vnx::SDF
