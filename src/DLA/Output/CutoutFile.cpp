#include "DLA/Output/CutoutFile.h"

#include <algorithm>
#include <cmath>

#include "Common/Numeric.h"
#include "DLA/Geometry.h"
#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "Filters/WriteToMemory.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFRasterizer.h"
#include "SDF/Obj.h"

namespace vnx::DLA {

std::vector<uint8_t> MakeCutoutFile(const Cutout& cutout, const PDF::Page& page, double rotation, uint64_t max_pixels) {
    constexpr double e_scale = 3;  // pixels for a point: sharp on fine screens, and on paper
    const CommonRect& box = cutout.m_bbox;
    const double scale = std::min(e_scale, std::sqrt(static_cast<double>(max_pixels) / GetArea(box)));
    const auto to_pixels = [&](double length) { return Common::SaturateCast<int>(std::ceil(scale * length)); };
    const int width = to_pixels(box.Width()), height = to_pixels(box.Height()), stride = 4 * width;
    std::vector<uint8_t> pixels(static_cast<size_t>(stride) * height, 255);

    const auto frame = Common::Matrix2D::RotationMatrix(rotation);
    const Common::Matrix2D to_image(scale, 0, 0, -scale, -scale * box.x1, scale * box.y2);
    const PDF::Rect clip = box.GetTransformedBBox(Common::Matrix2D::RotationMatrix(-rotation));
    PDF::PDFRasterizer rasterizer;
    rasterizer.SetDrawAnnotations(false);
    const auto layers = PDF::OCG::MakeInitialContext(*page.GetSDFObj()->GetDoc());
    rasterizer.SetOCGContext(layers.get());
    rasterizer.Rasterize(page, pixels.data(), width, height, stride, 4, false, to_image * frame, &clip);

    const size_t row_length = PDF::ConvertInPlace(pixels.data(), width, height, stride, PDF::e_bgra_to_rgb);
    return Filters::WriteToMemory([&](Filters::FilterWriter& out) {
        Filters::MemoryFilter samples(pixels);
        Filters::FilterReader reader(samples);
        Filters::PNG::PNGCompress(out, reader, height, width, static_cast<int32_t>(row_length), Filters::PNG::e_rgb, 8);
    });
}

}  // namespace vnx::DLA
