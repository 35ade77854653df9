// Devices take pixels, so with either back end they get the page as one bitmap.

#include <algorithm>
#include <cstring>

#include "Common/Numeric.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {
namespace {

using Common::SaturateCast;
using Platform::OutputDevice;

constexpr int e_max_device_dpi = 600;

Common::Matrix2D ScaleToPixels(const Common::Matrix2D& to_points, double dpi_x, double dpi_y) {
    return Common::Matrix2D(dpi_x / 72, 0, 0, dpi_y / 72, 0, 0) * to_points;
}

}  // namespace

void RasterizerBase::RasterizeOnDevice(const RasterizeRequest& request, OutputDevice& device) {
    VNX_CHECK(device.GetCapabilities().can_draw_pixels, "The printer does not support StretchDIBits()");
    if (const std::optional<DeviceBitmap> bitmap = DrawForDevice(request, device))
        device.DrawPixels(bitmap->pixels, bitmap->destination);
}

std::optional<RasterizerBase::DeviceBitmap> RasterizerBase::DrawForDevice(const RasterizeRequest& request,
                                                                          const OutputDevice& device) {
    const std::optional<CommonRect> area = GetVisibleArea(request);
    if (!area)
        return std::nullopt;
    const OutputDevice::Capabilities capabilities = device.GetCapabilities();
    const auto resolution = [&](int own) { return request.dpi > 0 ? request.dpi : std::min(own, e_max_device_dpi); };

    RasterizeRequest drawing{.reader = request.reader,
                             .page = request.page,
                             .clip = area,
                             .cancel = request.cancel,
                             .page_bounds = request.page_bounds};
    drawing.device_mtx =
        ScaleToPixels(request.device_mtx, resolution(capabilities.dpi_x), resolution(capabilities.dpi_y));
    const CommonRect box = area->GetTransformedBBox(drawing.device_mtx);
    drawing.device_mtx.Translate(-box.x1, -box.y1);
    drawing.width = CountWholePixels(box.Width());
    drawing.height = CountWholePixels(box.Height());
    if (drawing.width == 0 || drawing.height == 0)
        return std::nullopt;

    const size_t stride = GetBufferStride(drawing.width, drawing.height, 4);
    if (m_bitmap.GetSize() < stride * drawing.height)
        m_bitmap.Allocate(stride * drawing.height);
    drawing.buffer = m_bitmap.GetData();
    drawing.stride = static_cast<int>(stride);
    std::memset(drawing.buffer, 255, stride * drawing.height);
    Rasterize(drawing);

    const CommonRect target =
        area->GetTransformedBBox(ScaleToPixels(request.device_mtx, capabilities.dpi_x, capabilities.dpi_y));
    const OutputDevice::Pixels pixels{drawing.buffer, drawing.width, drawing.height, stride, OutputDevice::e_bgrx};
    const OutputDevice::Area destination{SaturateCast<int>(target.x1), SaturateCast<int>(target.y1),
                                         CountWholePixels(target.Width()), CountWholePixels(target.Height())};
    return DeviceBitmap{pixels, destination};
}

}  // namespace vnx::PDF
