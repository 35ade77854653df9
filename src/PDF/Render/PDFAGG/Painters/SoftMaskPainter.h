#pragma once

#include "Common/Matrix2D.h"
#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

class GState;
class Surface;

/// Turns the soft masks of graphics states into bytes over a surface, and keeps the last for the elements that follow.
class SoftMaskPainter {
public:
    explicit SoftMaskPainter(Surface& surface) : m_surface(surface) {}

    /// The mask of the reader's current element, whose state is `state`. It is right within `area`, has no bytes when
    /// it is one value throughout that area, and is good until the next call.
    MaskView RenderSoftMask(const GState& state, const PixelBox& area);

private:
    Surface& m_surface;

    SDF::Obj* mp_dict = nullptr;
    Common::Matrix2D m_mtx;
    PixelBox m_area;
    PixelStore m_bytes;
    uint8_t m_outside = 0;
    bool m_is_second_try = false;
};

}  // namespace vnx::PDF
