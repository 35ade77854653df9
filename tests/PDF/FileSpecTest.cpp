#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "Common/ScopeExit.h"
#include "Filters/Filter.h"
#include "PDF/FileSpec.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

namespace fs = std::filesystem;

TEST(FileSpec, AttachmentsReachOtherPrograms) {
    const TempFolder folder;
    const auto doc = MakeDoc(OnePage(""));
    const std::string bytes = "any\0bytes"s + std::string(100'000, 'x');
    const FileSpec spec = FileSpec::Create(doc->GetSDFDoc(), UString::FromUtf8(folder.Write("größe.bin", bytes)));
    doc->AddFileAttachment("key", spec);
    EXPECT_EQ(RunProgram({"qpdf", "--show-attachment=key", SaveIn(folder, *doc)}).output, bytes);
    EXPECT_TRUE(spec.Export((folder / "copy").c_str()));
    EXPECT_EQ(ReadFile(folder / "copy"), bytes);
}

TEST(FileSpec, ADocumentCannotChooseWhereItIsExported) {
    const TempFolder folder, elsewhere;
    const std::string victim = elsewhere.Write("victim", "precious");
    fs::create_symlink(victim, folder / "link");
    const Common::ScopeExit go_back([before = fs::current_path()] { fs::current_path(before); });
    fs::current_path(folder.GetPath());

    const std::pair<std::string, const char*> cases[] = {
        {victim,           "victim"},
        {"..\\\\..\\\\up", "up"    },
        {"a/..",           nullptr },
        {"a/",             nullptr },
        {"link",           nullptr }
    };
    for (const auto& [path, written] : cases) {
        const auto doc = MakeDoc(OnePage("", "", {"/F (" + path + ") /EF <</UF 6 0 R>>", Stream("", "data")}));
        EXPECT_EQ(FileSpec(doc->GetSDFDoc().GetObj(5)).Export(), written != nullptr) << path;
        EXPECT_TRUE(!written || ReadFile(folder / written) == "data") << path;
    }
    EXPECT_EQ(ReadFile(victim), "precious");
}

TEST(FileSpec, ReadsOnlyRegularFiles) {
    const TempFolder folder;
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    PDFDoc doc;
    const auto data_of = [&doc](const std::string& path) {
        return FileSpec::Create(doc.GetSDFDoc(), path.c_str(), false).GetFileData();
    };
    EXPECT_EQ(data_of(folder / "pipe"), nullptr);
    EXPECT_EQ(data_of(folder / "missing"), nullptr);
    EXPECT_NE(data_of(folder.Write("file", "")), nullptr);
}

}  // namespace
}  // namespace vnx::PDF
