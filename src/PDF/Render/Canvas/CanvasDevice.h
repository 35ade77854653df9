#pragma once

#include "Platform/Bitmap.h"
#include "Platform/Canvas.h"
#include "Platform/OutputDevice.h"

namespace vnx::PDF {

/// Puts the pixels that a device would get onto a canvas, whose units are points.
class CanvasDevice final : public Platform::OutputDevice {
public:
    CanvasDevice(Platform::Canvas& canvas, int dpi) : m_canvas(canvas), m_dpi(dpi) {}

    Capabilities GetCapabilities() const override { return {m_dpi, m_dpi}; }
    void BeginPage(int, int) override {}
    void EndPage() override {}

    void FillRect(const Area& area, Color color) override {
        m_canvas.Fill(Platform::Canvas::Path::OfRect({0, 0, 1, 1}), PlaceAt(area), Platform::Canvas::e_winding,
                      0xFF000000u | color.red << 16 | color.green << 8 | color.blue);
    }

    int DrawPixels(const Pixels& pixels, const Area& area) override {
        using Platform::Bitmap;
        const auto format = pixels.format == e_gray  ? Bitmap::e_8bpp_indexed
                            : pixels.format == e_bgr ? Bitmap::e_24bpp_rgb
                                                     : Bitmap::e_32bpp_rgb;
        const Bitmap bitmap(pixels.width, pixels.height, format, static_cast<ptrdiff_t>(pixels.stride),
                            const_cast<uint8_t*>(pixels.data));
        m_canvas.DrawBitmap(bitmap, PlaceAt(area), true);
        return pixels.height;
    }

private:
    /// From the unit square.
    Common::Matrix2D PlaceAt(const Area& area) const {
        const double scale = 72.0 / m_dpi;
        return {area.width * scale, 0, 0, area.height * scale, area.x * scale, area.y * scale};
    }

    Platform::Canvas& m_canvas;
    int m_dpi;
};

}  // namespace vnx::PDF
