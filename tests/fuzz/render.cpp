// Opens any bytes as a document and draws every page, with its annotations, at a small size.

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Content/RepeatBudget.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFRasterizer.h"
#include "PDF/Page.h"
#include "PDF/Rect.h"
#include "TokenMutator.h"

namespace {

constexpr int e_side = 64;
constexpr int e_max_pages = 20;

/// The length of the input chooses among the engine's ways.
void Draw(const vnx::PDF::Page& page, size_t variant) {
    vnx::PDF::PDFRasterizer rasterizer;
    if (variant & 1)
        rasterizer.SetOverprint(vnx::PDF::PDFRasterizer::e_op_on);
    rasterizer.SetThinLineAdjustment(variant & 2, true);

    const int components = variant & 4 ? 5 : 4;
    std::vector<uint8_t> pixels(e_side * e_side * components, 255);
    const double scale = e_side / std::max(page.GetPageWidth() + page.GetPageHeight(), 1.0);
    rasterizer.Rasterize(page, pixels.data(), e_side, e_side, e_side * components, components, variant & 8,
                         vnx::Common::Matrix2D(scale, 0, 0, scale, 0, 0) * page.GetDefaultMatrix(true));
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    vnx::Corvix::Initialize();
    vnx::Common::Limits::max_stream_bytes = 32 << 20;
    vnx::Common::Limits::max_image_pixels = 16 << 20;
    vnx::PDF::RepeatBudget::least_steps = 1 << 20;
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    try {
        vnx::PDF::PDFDoc doc(std::span(data, size));
        doc.InitSecurityHandler();
        for (int number = 1; number <= std::min<int>(doc.GetPageCount(), e_max_pages); ++number)
            Draw(doc.GetPage(number), size);
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
