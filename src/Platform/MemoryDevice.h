#pragma once

#include <span>
#include <vector>

#include "Platform/OutputDevice.h"

namespace vnx::Platform {

/// A device whose page is a bitmap in memory.
class VNX_API MemoryDevice : public OutputDevice {
public:
    explicit MemoryDevice(const Capabilities& capabilities) : m_capabilities(capabilities) {}

    Capabilities GetCapabilities() const override { return m_capabilities; }
    void BeginPage(int width, int height) override;
    void EndPage() override {}
    void FillRect(const Area& area, Color color) override;
    int DrawPixels(const Pixels& pixels, const Area& area) override;

    /// Of the page begun last.
    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    std::span<const Color> GetRow(int y) const { return std::span(m_page).subspan(size_t{1} * y * m_width, m_width); }

private:
    Capabilities m_capabilities;
    int m_width = 0;
    int m_height = 0;
    std::vector<Color> m_page;
};

}  // namespace vnx::Platform
