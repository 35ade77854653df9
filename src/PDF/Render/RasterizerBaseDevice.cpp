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
    const Common::Matrix2D& to_points = request.job.device_mtx;
    const OutputDevice::Capabilities capabilities = device.GetCapabilities();
    const auto resolution = [&](int own) { return request.dpi > 0 ? request.dpi : std::min(own, e_max_device_dpi); };

    RasterizeRequest drawing = request;
    drawing.clip = area;
    Common::Matrix2D& to_pixels = drawing.job.device_mtx;
    to_pixels = ScaleToPixels(to_points, resolution(capabilities.dpi_x), resolution(capabilities.dpi_y));
    const CommonRect box = area->GetTransformedBBox(to_pixels);
    to_pixels.Translate(-box.x1, -box.y1);
    const int width = CountWholePixels(box.Width()), height = CountWholePixels(box.Height());
    if (width == 0 || height == 0)
        return std::nullopt;

    const size_t stride = GetBufferStride(width, height, 4);
    if (m_bitmap.GetSize() < stride * height)
        m_bitmap.Allocate(stride * height);
    uint8_t* const pixels = m_bitmap.GetData();
    std::memset(pixels, 255, stride * height);
    drawing.job.target = PixelBuffer::Over(pixels, width, height, static_cast<ptrdiff_t>(stride), 4);
    Rasterize(drawing);

    const CommonRect target =
        area->GetTransformedBBox(ScaleToPixels(to_points, capabilities.dpi_x, capabilities.dpi_y));
    const OutputDevice::Area destination{SaturateCast<int>(target.x1), SaturateCast<int>(target.y1),
                                         CountWholePixels(target.Width()), CountWholePixels(target.Height())};
    return DeviceBitmap{
        {pixels, width, height, stride, OutputDevice::e_bgrx},
        destination
    };
}

}  // namespace vnx::PDF
