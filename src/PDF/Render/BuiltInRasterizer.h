#pragma once

#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {

/// The back end that draws with our own engine.
class BuiltInRasterizer : public RasterizerBase {
public:
    /// Sends as little as the page allows: one filled rectangle, gray, or colour.
    void RasterizeToPrinter(const RasterizeRequest& request, Platform::OutputDevice& device) override;

    PDFRasterizer::Type GetRasterizerType() const override { return PDFRasterizer::e_BuiltIn; }
    void UpdateOutputBuffer(bool demult) override { m_engine.UpdateOutput(demult); }
    void LockOutputBuffer() override { m_engine.LockOutput(); }
    void UnlockOutputBuffer() override { m_engine.UnlockOutput(); }
    void ReleaseMemory() override;
    void SetTransparencyGridOrigin(uint32_t x, uint32_t y) override;

    uint32_t GetElementIdAt(uint32_t x, uint32_t y) const override;
    std::span<int8_t> GetElementIdTable() override { return m_engine.GetElementStates(); }
    void SetRenderOption(std::string_view name, int value) override { m_engine.SetOption(name, value); }

    /// For the flattener: see `AnalysisSettings`.
    void SetFlattenParameters(double clip_ratio, double covered_ratio, double covered_count);
    void SetFlattenFlags(bool pattern_text, bool type3_text, bool stroked_text);
    void SetElementIds(std::function<uint32_t()> get_element_id);

protected:
    void DrawContent(const RenderJob& job, const Pass& pass) override;
    void DrawRectBorder(const RenderJob& job, const CommonRect& rect, const ColorPt& color,
                        const Annot::BorderStyle& border) override;
    void FillRect(const RenderJob& job, const CommonRect& rect, const ColorPt& color) override;
    void OnDocumentChanged() override { m_engine.ReleaseMemory(); }

private:
    void PassOptionsToEngine(const Pass& pass);

    RenderPage m_engine;
    double m_engine_gamma = -1;
};

}  // namespace vnx::PDF
