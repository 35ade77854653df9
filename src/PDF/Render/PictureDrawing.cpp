#include "PDF/Render/PictureDrawing.h"

#include "PDF/Render/PDFAGG/Painters/ShadingPainter.h"
#include "PDF/Render/PDFAGG/RenderPage.h"

namespace vnx::PDF {
namespace {

/// `draw(engine, surface)`, unless nothing is visible.
template <class Draw>
void Paint(const PictureFrame& frame, IElementReader* reader, Draw&& draw) {
    RenderPage engine;
    if (Surface* const surface =
            engine.SetupRender({.target = PixelBuffer::Over(frame.pixels, frame.width, frame.height, 0, 4),
                                .reader = reader,
                                .device_mtx = frame.to_pixels,
                                .page_rect = frame.box})) {
        draw(engine, *surface);
        engine.EndRender();
    }
}

}  // namespace

void DrawShading(const Shading& shading, const Common::Matrix2D& matrix, bool paint_background,
                 const PictureFrame& frame) {
    Paint(frame, nullptr, [&](RenderPage&, Surface& surface) {
        FillShading(surface, shading, {.matrix = frame.to_pixels * matrix, .paint_background = paint_background});
    });
}

void DrawElements(IElementReader& reader, const PictureFrame& frame) {
    Paint(frame, &reader, [](RenderPage& engine, Surface&) { engine.DrawElements(); });
}

}  // namespace vnx::PDF
