#include "Convert/Convert.h"
#include "PDF/PDFDraw.h"
#include "SDF/Obj.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace Test;

UString Path(const std::string& path) { return UString::FromUtf8(path); }

/// As "612x306 396x792".
std::string PageSizes(const PDFDoc& doc) {
    std::string sizes;
    for (int number = 1; number <= doc.GetPageCount(); ++number) {
        const Page page = doc.GetPage(number);
        sizes += std::to_string(std::lround(page.GetPageWidth())) + "x" +
                 std::to_string(std::lround(page.GetPageHeight())) + " ";
    }
    return sizes;
}

TEST(ConvertToPdf, GivesImagesPagesOfTheirProportions) {
    const struct {
        const char *name, *image, *sizes;
    } cases[] = {
  // clang-format off
        {"wide.png", "written(Image.new('RGB', (1000, 500)), 'png')", "612x306 "},
        {"High.JPG", "written(Image.new('L', (500, 1000)), 'jpeg')", "396x792 "},
        {"almost square.gif", "written(Image.new('P', (1000, 999)), 'gif')", "612x611 "},
        {"line.bmp", "written(Image.new('L', (1000, 1)), 'bmp')", "612x1 "},
        {"photo.webp", "written(Image.new('RGB', (100, 50)), 'webp')", "612x306 "},
        {"fax.tif", "written(Image.new('1', (1224, 1100)), 'tiff', dpi=(100, 200))", "612x275 "},
        {"no resolution.tif", "written(Image.new('L', (100, 1)), 'tiff', dpi=(0, 0))", "612x8 "},
        {"two.TIFF", "written(Image.new('L', (72, 144)), 'tiff', dpi=(72, 72), save_all=True, "
         "append_images=[Image.new('L', (144, 72))])", "396x792 612x306 "},
        {"in truth a PNG.tif", "written(Image.new('RGB', (50, 100)), 'png')", "396x792 "},
  // clang-format on
    };
    const TempFolder folder;
    for (const auto& c : cases) {
        const std::string path = folder.Write(c.name, Python("out(" + std::string(c.image) + ")"));
        PDFDoc doc;
        Convert::ToPdf(doc, Path(path));
        EXPECT_EQ(PageSizes(doc), c.sizes) << c.name;
        EXPECT_FALSE(Convert::RequiresPrinter(Path(path)));
    }
}

TEST(ConvertToPdf, TurnsPhotosAndScansUpright) {
    // By their orientations: whether the page is high, and where the black corner of the image belongs
    constexpr struct {
        bool is_high, is_right, is_low;
    } places[] = {
        {false, false, false},
        {false, true,  false},
        {false, true,  true },
        {false, false, true },
        {true,  false, false},
        {true,  true,  false},
        {true,  true,  true },
        {true,  false, true },
    };
    const TempFolder folder;
    for (int i = 0; i < 8; ++i) {
        constexpr std::pair<const char*, const char*> formats[] = {
            {"photo.jpg", "JPEG"},
            {"scan.tif",  "TIFF"},
            {"photo.png", "PNG" }
        };
        const auto [name, format] = formats[i % 3];
        const std::string path =
            folder.Write(name, Python("image = Image.new('L', (64, 32), 255)\n"
                                      "image.paste(0, (0, 0, 32, 16))\n"
                                      "exif = Image.Exif()\nexif[274] = " +
                                      std::to_string(i + 1) + "\nout(written(image, '" + format + "', exif=exif))"));
        PDFDoc doc;
        Convert::ToPdf(doc, Path(path));
        EXPECT_EQ(PageSizes(doc), places[i].is_high ? "396x792 " : "612x306 ") << i;
        PDFDraw draw(72);
        const PDFDraw::BitmapInfo page = draw.GetBitmap(doc.GetPage(1), PDFDraw::e_gray);
        const auto get = [&](int x, int y) {
            return page.pixels[y * page.height / 4 * page.stride + x * page.width / 4];
        };
        const int x = places[i].is_right ? 3 : 1, y = places[i].is_low ? 3 : 1;
        EXPECT_LT(get(x, y), 5) << i;
        EXPECT_GT(get(4 - x, y), 250) << i;
        EXPECT_GT(get(x, 4 - y), 250) << i;
    }
}

TEST(ConvertToPdf, AppendsThePagesOfADocument) {
    const TempFolder folder;
    const std::string source = SaveIn(folder, *MakeNumberedPages("new", 2));
    const auto doc = MakeNumberedPages("old", 1);
    Convert::ToPdf(*doc, Path(source));
    EXPECT_EQ(doc->GetFileName(), Path(source));

    const std::string named = folder / "named.pdf";
    doc->Save(Path(named));
    EXPECT_EQ(CheckedWords(named), "old1 new1 new2");
    Convert::ToPdf(*doc, Path(source));
    EXPECT_EQ(doc->GetFileName(), Path(named)) << "it would be saved over the other file";
}

TEST(ConvertToPdf, SaysWhatItCannotTake) {
    const TempFolder folder;
    const std::string plain = SaveIn(folder, *MakeNumberedPages("page", 1));
    const std::string secured = folder / "secured.pdf", for_everybody = folder / "for everybody.pdf";
    RunProgram({"qpdf", "--encrypt", "secret", "owner", "256", "--", plain, secured});
    RunProgram({"qpdf", "--encrypt", "", "owner", "256", "--", plain, for_everybody});

    const std::pair<std::string, const char*> cases[] = {
        {folder / "missing.xyz", "Input file does not exist."},
        {folder.Write("README",  "x"),                         "Input file is of unknown type because file extension is not specified."},
        {folder.Write("broken.png",                      "x"),                          "embedding the image"},
        {secured, "secured with a password"   },
    };
    for (const auto& [path, message] : cases) {
        PDFDoc doc;
        EXPECT_FAILS(Convert::ToPdf(doc, Path(path)),
                     "An error occurred while converting the file.\nDetailed error:\n\t");
        EXPECT_FAILS(Convert::ToPdf(doc, Path(path)), message) << path;
    }
    PDFDoc doc;
    Convert::ToPdf(doc, Path(for_everybody));
    EXPECT_EQ(doc.GetPageCount(), 1);
    EXPECT_TRUE(GetPDFDocFromFilename(Path(secured))->InitStdSecurityHandler("secret"))
        << "the caller has the password";
}

TEST(ConvertToPdf, TakesPlainTextsByTheirNames) {
    const TempFolder folder;
    for (const char* name : {"a.txt", "b.log", "README.MD", "c.json", "d.ini"}) {
        PDFDoc doc;
        Convert::ToPdf(doc, Path(folder.Write(name, "text")));
        EXPECT_EQ(doc.GetPageCount(), 1) << name;
    }
}

TEST(ConvertToPdf, KnowsWhoReadsAFile) {
    for (const char* name : {"a.png", "B.EMF", "c.zbv", "README", "x/.pdf"})
        EXPECT_FALSE(Convert::RequiresPrinter(Path(name))) << name;
    for (const char* name : {"d.docx", "e.html", "f.txt", "g.tar.gz"})
        EXPECT_TRUE(Convert::RequiresPrinter(Path(name))) << name;
}

}  // namespace
}  // namespace vnx::PDF
