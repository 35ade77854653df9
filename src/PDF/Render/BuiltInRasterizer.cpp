#include "PDF/Render/BuiltInRasterizer.h"

#include <algorithm>
#include <cstring>

#include "Common/Numeric.h"
#include "PDF/Image/PixelConversion.h"

namespace vnx::PDF {
namespace {

using Common::SaturateCast;
using Platform::OutputDevice;

struct PageLook {
    bool is_uniform = true;
    bool is_gray = true;
};

PageLook Examine(std::span<const uint8_t> bgra) {
    PageLook look;
    for (size_t i = 0; i < bgra.size() && (look.is_uniform || look.is_gray); i += 4) {
        look.is_uniform &= std::memcmp(&bgra[i], bgra.data(), 4) == 0;
        look.is_gray &= bgra[i] == bgra[i + 1] && bgra[i] == bgra[i + 2];
    }
    return look;
}

}  // namespace

void BuiltInRasterizer::RasterizeToPrinter(const RasterizeRequest& request, OutputDevice& device) {
    const OutputDevice::Capabilities capabilities = device.GetCapabilities();
    VNX_CHECK(capabilities.can_draw_pixels, "The printer does not support StretchDIBits, unable to use PrintAPI");
    std::optional<DeviceBitmap> bitmap = DrawForDevice(request, device);
    if (!bitmap)
        return;

    OutputDevice::Pixels& pixels = bitmap->pixels;
    const PageLook look = Examine({pixels.data, pixels.stride * pixels.height});
    if (look.is_uniform)
        return device.FillRect(bitmap->destination, {pixels.data[2], pixels.data[1], pixels.data[0]});

    const bool as_gray =
        look.is_gray || m_options.always_gray || (m_options.gray_for_monochrome && capabilities.is_monochrome);
    pixels.format = as_gray ? OutputDevice::e_gray : OutputDevice::e_bgr;
    pixels.stride = ConvertInPlace(m_bitmap.GetData(), pixels.width, pixels.height, pixels.stride,
                                   as_gray ? e_bgra_to_printer_gray : e_bgra_to_bgr);
    VNX_CHECK(device.DrawPixels(pixels, bitmap->destination) == pixels.height, "Could not write bitmap to printer");
}

void BuiltInRasterizer::ReleaseMemory() {
    m_engine.ReleaseMemory();
    m_bitmap.Free();
}

void BuiltInRasterizer::SetTransparencyGridOrigin(uint32_t x, uint32_t y) {
    m_engine.GetOptions().background.origin_x = static_cast<int>(x);
    m_engine.GetOptions().background.origin_y = static_cast<int>(y);
}

uint32_t BuiltInRasterizer::GetElementIdAt(uint32_t x, uint32_t y) const {
    return m_engine.GetElementId(SaturateCast<int>(x), SaturateCast<int>(y));
}

void BuiltInRasterizer::SetFlattenParameters(double clip_ratio, double covered_ratio, double covered_count) {
    AnalysisSettings& settings = m_engine.GetOptions().analysis;
    settings.clip_ratio_threshold = clip_ratio;
    settings.covered_ratio_threshold = covered_ratio;
    settings.covered_count_threshold = covered_count;
}

void BuiltInRasterizer::SetFlattenFlags(bool pattern_text, bool type3_text, bool stroked_text) {
    AnalysisSettings& settings = m_engine.GetOptions().analysis;
    settings.mark_pattern_text = pattern_text;
    settings.mark_type3_text = type3_text;
    settings.mark_stroked_text = stroked_text;
}

void BuiltInRasterizer::SetElementIds(std::function<uint32_t()> get_element_id) {
    m_engine.GetOptions().analysis.get_element_id = std::move(get_element_id);
}

void BuiltInRasterizer::DrawContent(const RenderJob& job, const Pass& pass) {
    PassOptionsToEngine(pass);
    m_engine.Render(job);
}

void BuiltInRasterizer::DrawRectBorder(const RenderJob& job, const CommonRect& rect, const ColorPt& color,
                                       const Annot::BorderStyle& border) {
    PassOptionsToEngine({.is_annotation = true});
    m_engine.DrawBorder(job, rect, color, {border.width, border.style == Annot::BorderStyle::e_underline, border.dash});
}

void BuiltInRasterizer::FillRect(const RenderJob& job, const CommonRect& rect, const ColorPt& color) {
    PassOptionsToEngine({.is_annotation = true});
    m_engine.DrawHighlight(job, rect, color);
}

void BuiltInRasterizer::PassOptionsToEngine(const Pass& pass) {
    RenderOptions& engine = m_engine.GetOptions();
    if (engine.caching && !m_options.caching)
        m_engine.ReleaseMemory();
    if (std::exchange(m_engine_gamma, m_options.gamma) != m_options.gamma)
        m_engine.SetGamma(m_options.gamma);

    static_cast<DrawingOptions&>(engine) = m_options;
    engine.overprint_simulation = pass.overprint != e_ignored;
    engine.stays_in_rgb = pass.overprint == e_of_spot_colors;
    engine.annotation_pass = pass.is_annotation;

    const PageColor& color = m_options.page_color;
    Background& background = engine.background;
    background = {color.red,           color.green,        color.blue, color.alpha, m_options.transparency_grid,
                  background.origin_x, background.origin_y};
}

}  // namespace vnx::PDF
