#pragma once

#include "Common/AlignedBuffer.h"
#include "PDF/Render/RasterizerBase.h"
#include "Platform/OutputDevice.h"

namespace vnx::PDF {

/// The back end that draws with our own engine. A device gets the page as one bitmap.
class BuiltInRasterizer : public RasterizerBase {
public:
    void RasterizeOnDevice(const RasterizeRequest& request, Platform::OutputDevice& device) override;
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

protected:
    void DrawContent(const RenderJob& job, const Pass& pass) override;
    void DrawRectBorder(const RasterizeRequest& request, const CommonRect& rect, const ColorPt& color,
                        const Annot::BorderStyle& border) override;
    void FillRect(const RasterizeRequest& request, const CommonRect& rect, const ColorPt& color) override;
    void OnDocumentChanged() override { m_engine.ReleaseMemory(); }

private:
    /// A page drawn into `m_bitmap`, and where on the device it goes.
    struct DeviceBitmap {
        Platform::OutputDevice::Pixels pixels;
        Platform::OutputDevice::Area destination;
    };

    void PassOptionsToEngine(const Pass& pass);
    std::optional<DeviceBitmap> DrawForDevice(const RasterizeRequest& request, const Platform::OutputDevice& device);

    RenderPage m_engine;
    double m_engine_gamma = -1;
    Common::AlignedBuffer m_bitmap;
};

}  // namespace vnx::PDF
