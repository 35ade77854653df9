// Opens any bytes as a document and draws every page, with its annotations, at a small size.

#include <algorithm>

#include "Document.h"
#include "PDF/PDFRasterizer.h"
#include "PDF/Page.h"
#include "PDF/Rect.h"

namespace {

constexpr int e_side = 64;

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

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return UseDocument(data, size, [size](const vnx::PDF::PDFDoc& doc) {
        for (int number = 1; number <= doc.GetPageCount(); ++number)
            Draw(doc.GetPage(number), size);
    });
}
