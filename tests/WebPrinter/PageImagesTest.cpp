#include <gtest/gtest.h>

#include "Common/ByteSpan.h"
#include "Filters/Deflater.h"
#include "Support/MakeDoc.h"
#include "Support/Repeated.h"
#include "WebPrinter/PageImages.h"

namespace vnx::WebPrinter {
namespace {

using namespace std::string_literals;
using namespace Test;

/// As browsers write them: in colour, 100 pixels wide, shown an inch wide.
std::unique_ptr<PDF::PDFDoc> MakePage(const std::string& samples, const std::string& entries) {
    const std::string size = "/Subtype /Image /Width 100 /Height 100 /BitsPerComponent 8 ";
    return MakeDoc(OnePage("72 0 0 72 0 0 cm /Im Do", "/XObject <</Im 5 0 R>>",
                           {Stream(size + "/ColorSpace /DeviceRGB /Filter /FlateDecode " + entries,
                                   Common::AsText(Filters::FlateCompress(Common::AsBytes(samples)))),
                            Stream(size + "/ColorSpace /DeviceGray", Repeated("x", 10000))}));
}

TEST(PageImages, ShrinkAsFarAsAsked) {
    std::string photo;
    for (uint32_t i = 0, noise = 1; i < 30000; ++i, noise = noise * 1664525 + 1013904223)
        photo += static_cast<char>(noise >> 24);
    const std::string drawing = Repeated("\xFF\0\0"s, 10000);
    const struct {
        const char* what;
        std::vector<std::string> options;
        std::string samples, entries;
        int width;
        const char* filter;
    } cases[] = {
        {"a photo",             {},                                             photo,   "",             100, "FlateDecode"},
        {"in few dots",         {"--image-dpi", "50"},                          photo,   "",             50,  "FlateDecode"},
        {"as JPEG",             {"--image-quality", "50"},                      photo,   "",             100, "DCTDecode"  },
        {"both",                {"--image-dpi", "50", "--image-quality", "50"}, photo,   "",             50,  "DCTDecode"  },
        {"a photo with a mask", {"--image-quality", "50"},                      photo,   "/SMask 6 0 R", 100, "FlateDecode"},
        {"a drawing",           {"--image-quality", "50"},                      drawing, "",             100, "FlateDecode"},
    };
    for (auto c : cases) {
        const auto doc = MakePage(c.samples, c.entries);
        ReduceImages(*doc, Options::Take(c.options));
        const SDF::Obj* const image = doc->GetSDFDoc().GetObj(5);
        EXPECT_NEAR(image->FindInt("Width"), c.width, 1) << c.what;
        EXPECT_EQ(image->FindName("Filter"), c.filter) << c.what;
    }
}

}  // namespace
}  // namespace vnx::WebPrinter
