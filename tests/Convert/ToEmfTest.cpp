#include "Convert/Convert.h"
#include "Convert/PageFiles.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace Test;

constexpr uint32_t e_fill_path = 62, e_draw_bitmap = 81;

/// Whether the metafile holds a record of the type.
bool HasRecord(const std::string& file, uint32_t type) {
    const auto read = [&](size_t at) {
        uint32_t word = 0;
        std::memcpy(&word, file.data() + at, sizeof word);
        return word;
    };
    for (size_t at = 0; at + 8 <= file.size() && read(at + 4) >= 8; at += read(at + 4))
        if (read(at) == type)
            return true;
    return false;
}

TEST(ConvertToEmf, KeepsPathsWhereItCan) {
    const std::string shading =
        "/Shading <</S <</ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 9 9] /Function "
        "<</FunctionType 2 /N 1 /Domain [0 1]>> >> >>";
    const std::string half = "/ExtGState <</G <</ca 0.5>> >>", tiles = " /Pattern <</P 5 0 R>>",
                      picture = "BI /W 1 /H 1 /BPC 8 /CS /G ID x EI";
    const std::string tile =
        Stream("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 5 5] /XStep 5 /YStep 5", "0 0 5 5 re f");
    const struct {
        const char* what;
        std::string content, resources;
        bool has_paths, has_bitmap;
    } cases[] = {
        {"a path",                     "0 0 50 50 re f",                               "",                                     true,  false},
        {"a shading",                  "/S sh",                                        shading,                                false, true },
        {"a blend mode",               "/G gs 0 0 50 50 re f",                         "/ExtGState <</G <</BM /Multiply>> >>", false, true },
        {"half transparent",           "/G gs 0 0 50 50 re f",                         half,                                   false, true },
        {"a picture",                  "q 50 0 0 50 0 0 cm " + picture + " Q",         "",                                     true,  true },
        {"a half transparent picture", "/G gs q 50 0 0 50 0 0 cm " + picture + " Q",   half,                                   false, true },
        {"one outside the page",       "/G gs q 50 0 0 50 -90 0 cm " + picture + " Q", half,                                   true,  false},
        {"half transparent tiles",     "/G gs /Pattern cs /P scn 0 0 50 50 re f",      half + tiles,                           false, true },
    };
    const TempFolder folder;
    const std::string path = folder / "page.emf";
    for (const auto& c : cases) {
        const auto doc = MakeDoc(OnePage(c.content, c.resources, {tile}));
        Convert::ToEmf(*doc, UString::FromUtf8(path));
        const std::string file = ReadFile(path);
        EXPECT_EQ(HasRecord(file, e_fill_path), c.has_paths) << c.what;
        EXPECT_EQ(HasRecord(file, e_draw_bitmap), c.has_bitmap) << c.what;
    }
    EXPECT_FAILS(Convert::ToEmf(*std::make_unique<PDFDoc>(), UString::FromUtf8(path)), "There is no page");
    EXPECT_FAILS(Convert::ToEmf(Page(), UString::FromUtf8(path)), "There is no page");
}

TEST(ConvertToEmf, HasTheSizeOnPaper) {
    const TempFolder folder;
    for (const auto& [entry, width] : {
             std::pair("", 25.4), {"/UserUnit 2", 50.8},
               {"/UserUnit 0", 25.4}
    }) {
        const auto doc = MakeDoc(OnePage("0 0 9 9 re f", "", {}, "/MediaBox [0 0 72 72] " + std::string(entry)));
        Convert::ToEmf(*doc, UString::FromUtf8(folder / "page.emf"));
        int32_t frame_width = 0;  // in hundredths of a millimetre
        std::memcpy(&frame_width, ReadFile(folder / "page.emf").data() + 32, sizeof frame_width);
        EXPECT_NEAR(frame_width / 100.0, width, 0.1) << entry;
    }
}

TEST(ConvertToEmf, HidesLayersThatAreOff) {
    const TempFolder folder;
    for (const std::string shade : {"0 g", "/G gs"}) {  // as paths, and as one bitmap
        const auto convert = [&](const std::string& file, const std::string& content) {
            std::vector<std::string> objects =
                OnePage(shade + " 0 0 9 9 re f " + content,
                        "/ExtGState <</G <</ca 0.5>> >> /Properties <</L <</Type /OCMD /OCGs 5 0 R>> >>",
                        {"/Type /OCG /Name (off)"});
            objects[0] += " /OCProperties <</OCGs [5 0 R] /D <</OFF [5 0 R]>> >>";
            Convert::ToEmf(*MakeDoc(objects), UString::FromUtf8(folder / file));
            return ReadFile(folder / file);
        };
        EXPECT_EQ(convert("layer.emf", "/OC /L BDC 20 20 50 50 re f EMC"), convert("none.emf", "")) << shade;
    }
}

TEST(ConvertToEmf, LeavesAPageEmptyThatCannotBeDrawn) {
    const TempFolder folder;
    for (const std::string size : {"1000000000 1000000000", "0.001 100"}) {
        const auto doc = MakeDoc(
            OnePage("/G gs 0 0 50 50 re f", "/ExtGState <</G <</ca 0.5>> >>", {}, "/MediaBox [0 0 " + size + "]"));
        Convert::ToEmf(*doc, UString::FromUtf8(folder / "page.emf"));
        EXPECT_TRUE(HasRecord(ReadFile(folder / "page.emf"), e_fill_path)) << size;
    }
}

TEST(PageFiles, NumbersThemInOneWidth) {
    const struct {
        const char* path;
        int count, page;
        const char* expected;
    } cases[] = {
        {"C:\\out\\report.final.emf", 3,   3,   "C:\\out/report.final-3.emf"},
        {"out/a.emf",                 10,  10,  "out/a-10.emf"              },
        {"out/a.emf",                 11,  1,   "out/a-01.emf"              },
        {"out/a",                     100, 100, "out/a-100.emf"             },
        {"out.d/a",                   100, 9,   "out.d/a-09.emf"            },
        {"a.emf",                     2,   1,   "./a-1.emf"                 },
        {"/a.emf",                    1,   1,   "/a.emf"                    },
    };
    for (const auto& c : cases)
        EXPECT_EQ(convert_detail::PageFiles(UString::FromUtf8(c.path), c.count).GetPath(c.page, ".emf"), c.expected);
}

}  // namespace
}  // namespace vnx::PDF
