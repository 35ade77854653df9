/*
 * Keeps one byte of tint per pixel for a single spot colour and a table that turns tints into
 * visible colour. `InitTintTable` must run before `TintColor` is of use.
 */
#include "PDF/Render/PDFAGG/Compositor/SpotPlate.h"

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {

SpotPlate::SpotPlate(const ColorSpace& space, int colorant, const PixelBox& box)
    : m_space(space), m_colorant(colorant), m_name(space.GetImpl()->GetColorantNames()[colorant]), m_tints(box, 1) {}

void SpotPlate::InitTintTable(int channels) {
    const bool is_rgb = channels == 3;
    SpanColor full_tint{};
    full_tint[m_colorant] = 255;
    Appearance solid{};
    m_space.GetImpl()->ConvertRow(is_rgb ? Color::DeviceModel::e_rgb : Color::DeviceModel::e_cmyk, full_tint.data(), 1,
                                  solid.data());

    // Runs linearly from no ink to the solid colour: where solid red is 55, tint 128 gives 255 -
    // 100 = 155.
    for (int tint = 0; tint < 256; ++tint)
        for (int i = 0; i < channels; ++i)
            m_table[tint][i] = is_rgb ? 255 - Mul255(255 - solid[i], tint) : Mul255(solid[i], tint);
}

}  // namespace vnx::PDF
