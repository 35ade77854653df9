#include <gmock/gmock.h>

#include <optional>

#include "Filters/MemoryFilter.h"
#include "Filters/StdFile.h"
#include "PDF/Image/Image.h"
#include "PDF/Text/Package/PackageParts.h"
#include "PDF/Text/Package/TextData.h"
#include "SDF/SDFDoc.h"
#include "Support/Run.h"
#include "Support/TextDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using testing::HasSubstr;

/// Each part is a file, with "_" for the "/" in its name.
struct FolderPackage final : PartWriter {
    Filters::FilterWriter& BeginPart(const std::string& name) override {
        std::string file_name = name;
        std::ranges::replace(file_name, '/', '_');
        return writer.emplace(file.emplace(UString::FromUtf8(folder / file_name), Filters::StdFile::e_write_mode));
    }
    void EndPart() override {
        writer->Flush();
        file.reset();
    }
    void AddResourceReference(const std::string& name, int) override { references.push_back(name); }

    TempFolder folder;
    std::optional<Filters::StdFile> file;
    std::optional<Filters::FilterWriter> writer;
    std::vector<std::string> references;
};

TEST(PackageParts, TextDataIsWellFormed) {
    const auto doc = MakeTextDoc({Lines("H<\4\3"), ""});
    FolderPackage package;
    EXPECT_FALSE(WriteTextData(package, {}, Page(), 1));
    EXPECT_TRUE(WriteTextData(package, {}, doc->GetPage(1), 7));
    EXPECT_EQ(package.references, std::vector<std::string>{"Text/7.xml"});

    EXPECT_EQ(RunProgram({"xmllint", "--noout", package.folder / "Text_7.xml"}).errors, "");
    EXPECT_THAT(
        ReadFile(package.folder / "Text_7.xml"),
        HasSubstr("\">\n\n<UnicodeString>H&lt;\uFFFD\U0001F600\n</UnicodeString>\n\n<Offsets>0,1,2,3,3,-2</Offsets>"
                  "\n\n<Struct>1,1,11,13.33,"));
    EXPECT_THAT(FormatTextData(doc->GetPage(2)), testing::EndsWith("/morvellan/2014/02\">\n</TextData>"));
}

TEST(PackageParts, TextDataFollowsThePageAsItIsShown) {
    const auto doc = MakeTextDoc({"0 1 -1 0 300 0 cm " + Lines("Hi")}, "/Rotate 90 /CropBox [0 4 300 300]");
    EXPECT_THAT(FormatTextData(doc->GetPage(1)), testing::ContainsRegex("<Quads>S,[0-9.,]*,8,16,16,24,16,24</Quads>"));
}

TEST(PackageParts, WordsOnATurnedPageHaveOutlines) {
    const auto doc = MakeTextDoc({Lines("Hi")}, "/Rotate 90");
    EXPECT_THAT(FormatTextData(doc->GetPage(1)), HasSubstr("<Struct>1,-1,21,"));
}

TEST(PackageParts, QuadsAreCompressed) {
    const TextQuad slanted = {
        Point{0, 0},
        {1, 0},
        {2, 1},
        {1, 1}
    };
    const TextQuad quads[] = {BoxToQuad({0, 0, 3.456, 10}), BoxToQuad({4, -0.004, 5, 10.9}),
                              BoxToQuad({5, -0.006, 6, 11}), slanted, slanted};
    EXPECT_EQ(CompressQuads(quads), "S,0,10,0,3.46,4,5,R,5,-0.01,6,11,Q,0,0,1,0,2,1,1,1,0,0,1,0,2,1,1,1");
}

TEST(PackageParts, ThumbnailsKeepTheShapeOfThePage) {
    const struct {
        const char* page;
        bool as_jpeg;
        int width, height;
    } cases[] = {
        {"/MediaBox [0 0 612 792]", false, 116, 150},
        {"/MediaBox [0 0 14400 3]", true,  150, 1  },
    };
    for (const auto& c : cases) {
        const auto doc = MakeTextDoc({Lines("text")}, c.page);
        FolderPackage package;
        WriteThumbnail(package, {.has_jpeg_thumbnails = c.as_jpeg}, doc->GetPage(1), 3);
        const Image image = Image::Create(
            doc->GetSDFDoc(), UString::FromUtf8(package.folder / (c.as_jpeg ? "Thumbs_3.jpg" : "Thumbs_3.png")));
        EXPECT_EQ(std::pair(image.GetImageWidth(), image.GetImageHeight()), std::pair(c.width, c.height));
    }
}

TEST(PackageParts, ImagesBecomeJpegOrPng) {
    const auto doc = MakeTextDoc({Lines("text")});
    FolderPackage package;
    PDFDraw(9).Export(doc->GetPage(1), UString::FromUtf8(package.folder / "source"), "TIFF");
    const std::string tiff = ReadFile(package.folder / "source");

    const auto write = [&](const char* content_type) {
        WriteImageResource(package.BeginPart("image"), content_type, doc->GetSDFDoc(),
                           std::make_unique<Filters::ExtBufInputFilter>(AsBytes(tiff)), nullptr);
        package.EndPart();
        return ReadFile(package.folder / "image");
    };
    EXPECT_THAT(write("image/tiff"), testing::StartsWith("\x89PNG"));
    EXPECT_EQ(write("image/jpeg"), tiff);
    EXPECT_EQ(write("image/gif"), "");
}

}  // namespace
}  // namespace vnx::PDF
