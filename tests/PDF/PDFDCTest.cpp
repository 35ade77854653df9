#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "PDF/PDFDC.h"
#include "PDF/PDFDCEX.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"
#include "Support/NoDescriptors.h"
#include "Support/Run.h"

namespace vnx::PDF {
namespace {

using namespace vnx::Test;

/// A black square of 20 points with a word beside it, on a page of 200 points.
void Draw(const UString& path, const std::string& word) {
    std::ofstream(path.ConvertToUtf8()) << "%!PS\n<</PageSize [200 200]>> setpagedevice\n100 50 20 20 rectfill\n"
                                           "/Helvetica findfont 5 scalefont setfont 125 50 moveto ("
                                        << word << ") show\nshowpage\n";
}

/// A black box of 20 points, in a file that names no page size.
void DrawEps(const UString& path, const std::string& corner, const std::string& box) {
    std::ofstream(path.ConvertToUtf8()) << "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: (atend)\n%%EndComments\n"
                                        << corner << " 20 20 rectfill\nshowpage\n%%Trailer\n%%BoundingBox: " << box
                                        << "\n%%EOF\n";
}

TEST(PDFDC, PutsADrawingOnAPage) {
    const TempFolder folder;
    const auto doc = MakeDoc(OnePage("0 0 10 10 re f"));
    PDFDC drawing;
    Draw(drawing.Begin(doc->GetPage(1), Rect(80, 90, 20, 30), false), "vector");
    drawing.End();
    drawing.SetDPI(144);
    Draw(drawing.Begin(doc->GetPage(1), Rect(0, 10, 50, 30)), "half");
    drawing.End();
    DrawEps(drawing.Begin(doc->GetPage(1), Rect(60, 40, 80, 60)), "2000 -50", "2000 -50 2020 -30");
    drawing.End();

    const std::string path = SaveIn(folder, *doc);
    EXPECT_EQ(CheckedWords(path), "vector half");
    EXPECT_EQ(std::ranges::count(RunProgram({"pdfimages", "-list", path}).output, '\n'), 2) << "only the heading";
    const std::string pixels = PeerPixels(path);
    const auto is_black = [&](int x, int y) { return static_cast<uint8_t>(pixels[(100 - y) * 100 + x]) < 128; };
    EXPECT_TRUE(is_black(5, 5)) << "what the page had";
    EXPECT_TRUE(is_black(22, 40) && is_black(22, 80)) << "stretched to the rectangle";
    EXPECT_FALSE(is_black(18, 50) || is_black(22, 92));
    EXPECT_TRUE(is_black(17, 20)) << "half as large, in the middle";
    EXPECT_FALSE(is_black(2, 20));
    EXPECT_TRUE(is_black(70, 50)) << "drawn beyond any paper";
}

TEST(PDFDC, PhotosLookAsTheyWereDrawn) {
    constexpr int e_size = 100;
    std::string samples;
    for (int y = 0; y < e_size; ++y)
        for (int x = 0; x < e_size; ++x)
            samples += static_cast<char>(
                std::lround(100 + 50 * std::sin(x / 4.0) + 40 * std::sin(x / 9.0 + y / 3.0) + x * y % 37));
    const TempFolder folder;
    const auto doc = MakeDoc(OnePage(""));
    PDFDC drawing;
    std::ofstream(drawing.Begin(doc->GetPage(1), Rect(0, 0, e_size, e_size)).ConvertToUtf8())
        << "%!PS\n100 100 scale 100 100 8 [100 0 0 -100 0 100] {currentfile 100 string readstring pop} image\n"
        << samples << "\nshowpage\n";
    drawing.End();
    RunProgram({"pdfimages", SaveIn(folder, *doc), folder / "image"});
    const std::string pixels = ReadFile(folder / "image-000.ppm").substr(15);
    int worst = 0;
    for (size_t i = 0; i < samples.size(); ++i)
        worst = std::max(worst, std::abs(static_cast<uint8_t>(pixels.at(3 * i)) - static_cast<uint8_t>(samples[i])));
    EXPECT_LT(worst, 20);
}

TEST(PDFDC, CanBeginAgainAfterEveryEnd) {
    const auto doc = MakeDoc(OnePage(""));
    const Rect rect(0, 0, 100, 100);
    PDFDC drawing;
    EXPECT_FAILS(drawing.End(), "Attempt made to call End() without calling Begin().");
    EXPECT_FAILS(drawing.Begin(Page(), rect), "Must provide a Page created with PDFDoc to store converted data.");
    drawing.Begin(doc->GetPage(1), rect);
    EXPECT_FAILS(drawing.Begin(doc->GetPage(1), rect), "Attempt made to call Begin() twice without calling End().");
    EXPECT_FAILS(drawing.End(), "Nothing was drawn");
    const UString path = drawing.Begin(doc->GetPage(1), rect);
    std::ofstream(path.ConvertToUtf8()) << "%!PS\nnonsense\n";
    EXPECT_FAILS(drawing.End(), "Ghostscript can't read the drawing");
    EXPECT_FALSE(std::filesystem::exists(path.ConvertToUtf8()));
}

TEST(PDFDCEX, AppendsPagesInThePaperSize) {
    const TempFolder folder;
    const auto doc = MakeNumberedPages("old", 1);
    PDFDCEX drawing;
    EXPECT_FAILS(drawing.End(), "Attempt made to call End() without successful call to Begin().");
    drawing.Begin(*doc, {4, 3});
    EXPECT_FAILS(drawing.EndPage(), "PDFDCEX::EndPage called before PDFDCEX::StartPage");
    Draw(drawing.StartPage(), "first");
    drawing.EndPage();
    Draw(drawing.StartPage(), "second");
    drawing.End();
    EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), "old1 first second");
    EXPECT_EQ(doc->GetPage(3).GetPageWidth(), 288);
    EXPECT_EQ(doc->GetPage(3).GetPageHeight(), 216);
}

TEST(PDFDCEX, KeepsNoFileOpenForEachPage) {
    PDFDoc doc;
    PDFDCEX drawing;
    drawing.Begin(doc);
    for (int i = 0; i < 12; ++i)
        Draw(drawing.StartPage(), "word");
    const int next = dup(0);
    close(next);
    const NoDescriptors few(next + 10);
    EXPECT_NO_THROW(drawing.End());
    EXPECT_EQ(doc.GetPageCount(), 12);
}

TEST(PDFDCEX, ShowsDrawingsThatNameNoPageSize) {
    const struct {
        const char* what;
        std::string corner, box;
        int x, y;
    } cases[] = {
        {"on the paper",     "50 10",     "50 10 70 30",         60, 70},
        {"beyond the paper", "700 800",   "700 800 720 820",     10, 10},
        {"before the paper", "-300 -300", "-300 -300 -280 -280", 10, 10},
    };
    for (const auto& c : cases) {
        PDFDoc doc;
        PDFDCEX drawing;
        drawing.Begin(doc, {1.25, 1.25});  // 90 points
        DrawEps(drawing.StartPage(), c.corner, c.box);
        drawing.End();
        const TempFolder folder;
        const std::string pixels = PeerPixels(SaveIn(folder, doc));
        ASSERT_EQ(pixels.size(), 90u * 90) << c.what;
        EXPECT_EQ(pixels[c.y * 90 + c.x], '\0') << c.what;
        EXPECT_EQ(std::ranges::count(pixels, '\0'), 20 * 20) << c.what;
    }
}

}  // namespace
}  // namespace vnx::PDF
