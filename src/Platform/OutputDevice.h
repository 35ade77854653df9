#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "Common/Export.h"

namespace vnx::Platform {

/// A printer or another surface that takes pages as pixels. Its origin is the upper left corner of the page.
class VNX_API OutputDevice {
public:
    struct Capabilities {
        int dpi_x = 72;
        int dpi_y = 72;
        bool is_monochrome = false;
        bool can_draw_pixels = true;
    };

    /// In the device's pixels.
    struct Area {
        int x, y, width, height;
    };

    struct Color {
        uint8_t red, green, blue;
        bool operator==(const Color&) const = default;
    };

    /// The value is the number of bytes for a pixel.
    enum PixelFormat { e_gray = 1, e_bgr = 3, e_bgrx = 4 };

    /// The top row comes first.
    struct Pixels {
        const uint8_t* data;
        int width, height;
        size_t stride;
        PixelFormat format;
    };

    virtual ~OutputDevice() = default;

    virtual Capabilities GetCapabilities() const = 0;
    /// A white page of that many pixels.
    virtual void BeginPage(int width, int height) = 0;
    virtual void EndPage() = 0;

    virtual void FillRect(const Area& area, Color color) = 0;
    /// Stretches the pixels over the area. Returns how many of their rows it took.
    virtual int DrawPixels(const Pixels& pixels, const Area& area) = 0;

    /// From any thread: the device takes and puts out nothing more.
    void Cancel() { m_is_cancelled = true; }
    bool IsCancelled() const { return m_is_cancelled; }

private:
    std::atomic<bool> m_is_cancelled = false;
};

}  // namespace vnx::Platform
