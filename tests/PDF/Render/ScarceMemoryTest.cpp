#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // these have a heap of their own

#include <atomic>
#include <cerrno>

#include "PDF/PDFDraw.h"
#include "PDF/TextExtractor.h"
#include "SDF/Damage.h"
#include "Support/MakeDoc.h"
#include "Support/TestFonts.h"

/// So many allocations succeed, and the one behind them doesn't. Negative: all do.
static std::atomic<int64_t> allocations_left = -1;

static bool IsRefused() {
    if (allocations_left < 0 || allocations_left-- > 0)
        return false;
    errno = ENOMEM;
    return true;
}

// These take the place of the heap's own functions, also in the libraries that the tests are linked with.
extern "C" {
void* __libc_malloc(size_t size) noexcept;
void* __libc_calloc(size_t count, size_t size) noexcept;
void* __libc_realloc(void* block, size_t size) noexcept;
void* __libc_memalign(size_t alignment, size_t size) noexcept;

void* malloc(size_t size) noexcept { return IsRefused() ? nullptr : __libc_malloc(size); }
void* calloc(size_t count, size_t size) noexcept { return IsRefused() ? nullptr : __libc_calloc(count, size); }
void* realloc(void* block, size_t size) noexcept { return IsRefused() ? nullptr : __libc_realloc(block, size); }
int posix_memalign(void** block, size_t alignment, size_t size) noexcept {
    *block = IsRefused() ? nullptr : __libc_memalign(alignment, size);
    return *block ? 0 : ENOMEM;
}
}

namespace vnx::PDF {
namespace {

using namespace Test;

/// A page with a bit of everything.
std::string MakeVariedFile() {
    const std::string content =
        "BT /T 20 Tf 5 70 Td (ABC) Tj /D 10 Tf (a) Tj ET q 5 5 40 40 re W n /S sh Q /Pattern cs /P scn 50 5 40 40 re "
        "f "
        "/G gs q 30 0 0 30 60 60 cm /I Do Q 1 0 0 RG 0 0 m 100 50 50 100 90 90 c S";
    const std::string resources =
        "/Font <</T 5 0 R /D 8 0 R>> /Shading <</S 10 0 R>> /Pattern <</P 11 0 R>> /XObject <</I 12 0 R>> "
        "/ExtGState <</G <</ca 0.5 /BM /Multiply /SMask <</S /Luminosity /G 14 0 R>>>>>>";
    return MakeFile(OnePage(
        content, resources,
        {
            "/Type /Font /Subtype /TrueType /BaseFont /Any /FirstChar 65 /Widths [600 600 600] /FontDescriptor 6 0 R",
            "/Type /FontDescriptor /FontName /Any /Flags 32 /FontFile2 7 0 R",
            Stream("", MakeTrueType({{3, 1, {{65, 36}, {66, 37}, {67, 38}}}}
             )),
            "/Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /FirstChar 97 /Widths [1] "
            "/Encoding <</Differences [97 /a]>> /CharProcs <</a 9 0 R>>",
            Stream("", "1 0 0 0 1 1 d1 0 0 1 1 re f"),
            "/ShadingType 2 /ColorSpace [/CalRGB <</WhitePoint [0.9 1 1.1]>>] /Coords [0 0 50 0] /Function "
            "<</FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0 1] /N 1>>",
            Stream("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 5 5] /XStep 5 /YStep 5 /Resources <<>>",
                   "0 1 0 rg 0 0 3 3 re f"),
            Stream("/Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceRGB /SMask 13 0 R",
                   "123456"),
            Stream("/Subtype /Image /Width 2 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray", "zZ"),
            Stream("/Subtype /Form /BBox [0 0 100 100] /Group <</S /Transparency /CS /DeviceGray>>",
                   "0.8 g 0 0 90 100 re f"),
            Stream("/Subtype /Form /BBox [0 0 9 9]", "0 0 1 rg 0 0 9 9 re f"),
    },
        "/Annots [<</Subtype /Stamp /Rect [80 5 95 20] /AP <</N 15 0 R>>>>]"));
}

std::string Draw(const PDFDoc& doc, PDFRasterizer::Type type) {
    PDFDraw draw(72);
    draw.SetRasterizerType(type);
    const PDFDraw::BitmapInfo bitmap = draw.GetBitmap(doc.GetPage(1));
    return {reinterpret_cast<const char*>(bitmap.pixels), bitmap.stride * bitmap.height};
}

TEST(ScarceMemory, FailsAPageRatherThanLeaveAPartOut) {
    const struct {
        const char* what;
        std::string (*read)(const PDFDoc& doc);
    } cases[] = {
        {"the built-in engine", [](const PDFDoc& doc) { return Draw(doc, PDFRasterizer::e_BuiltIn); }},
        {"paths on a canvas",   [](const PDFDoc& doc) { return Draw(doc, PDFRasterizer::e_GDIPlus); }},
        {"text",
         [](const PDFDoc& doc) {
             TextExtractor extractor;
             extractor.Begin(doc.GetPage(1));
             return extractor.GetAsText().ConvertToUtf8();
         }                                                                                           },
    };
    constexpr int e_step = 23;
    const std::string file = MakeVariedFile();
    for (const auto& c : cases) {
        const std::string expected = c.read(PDFDoc(AsBytes(file)));
        for (int64_t allowed = 0, left = -1; left < 0; allowed += e_step) {
            const PDFDoc doc(AsBytes(file));
            std::string result = expected;
            allocations_left = allowed;
            try {
                result = c.read(doc);
            } catch (const std::exception&) {
            }
            left = allocations_left.exchange(-1);
            ASSERT_TRUE(result == expected) << c.what << " without allocation " << allowed;
            ASSERT_TRUE(c.read(doc) == expected) << c.what << " after it went without allocation " << allowed;
            EXPECT_TRUE(SDF::GetDamageNotes(doc.GetSDFDoc()).empty()) << c.what << allowed;
        }
    }
}

}  // namespace
}  // namespace vnx::PDF

#endif
