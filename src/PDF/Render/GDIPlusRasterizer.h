#pragma once

#include <mutex>
#include <vector>

#include "PDF/Render/Canvas/PDFDrawGDI.h"
#include "PDF/Render/PDFAGG/RenderOutput.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {

/// The back end that draws through a canvas: the caller's, or one over pixels of its own, which it then composes into
/// the caller's buffer. It draws neither link borders nor field highlights, and shows nothing before it is done.
class GDIPlusRasterizer : public RasterizerBase {
public:
    PDFRasterizer::Type GetRasterizerType() const override { return PDFRasterizer::e_GDIPlus; }
    void UpdateOutputBuffer(bool) override {}
    void LockOutputBuffer() override {}
    void UnlockOutputBuffer() override {}
    void ReleaseMemory() override {}
    void SetTransparencyGridOrigin(uint32_t x, uint32_t y) override;

protected:
    void DrawContent(const RenderJob& job, const Pass& pass) override;
    void RasterizeToDevice(Platform::Canvas& canvas, const RenderJob& job, int dpi) override;
    void DrawRectBorder(const RenderJob&, const CommonRect&, const ColorPt&, const Annot::BorderStyle&) override {}
    void FillRect(const RenderJob&, const CommonRect&, const ColorPt&) override {}
    void OnDocumentChanged() override { m_caches.images.Clear(); }

private:
    PixelBuffer Render(const RenderJob& job, const PixelBox& area);
    void Draw(Platform::Canvas& canvas, const RenderJob& job, const Common::Matrix2D& to_canvas);
    void DrawOnBackground(const RenderJob& job);
    void DrawOverTarget(const RenderJob& job);

    std::mutex m_render_mutex;
    PDFDrawGDI::Caches m_caches;
    std::vector<uint8_t> m_scratch;
    RenderOutput m_output;
    int m_grid_x = 0, m_grid_y = 0;
};

}  // namespace vnx::PDF
