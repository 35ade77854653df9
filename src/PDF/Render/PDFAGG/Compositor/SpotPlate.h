#pragma once

#include <array>
#include <string>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"

namespace vnx::PDF {

/// The ink of one spot colour over a page or a group.
class SpotPlate {
public:
    /// Red, green and blue, or the amounts of the four process inks.
    using Appearance = std::array<uint8_t, 4>;

    /// The plate of colorant number `colorant` of a Separation or DeviceN space.
    SpotPlate(const ColorSpace& space, int colorant, const PixelBox& box);

    const std::string& GetName() const { return m_name; }

    /// 255 minus the premultiplied whiteness that was painted at a pixel; 0 where nothing was.
    uint8_t& TintAt(size_t index) const { return m_tints.Data()[index]; }

    /// Makes `TintColor` answer in 3 (RGB) or 4 (CMYK) channels.
    void InitTintTable(int channels);
    const Appearance& TintColor(int tint) const { return m_table[tint]; }

private:
    ColorSpace m_space;
    int m_colorant;
    std::string m_name;
    PixelStore m_tints;
    std::array<Appearance, 256> m_table{};
};

}  // namespace vnx::PDF
