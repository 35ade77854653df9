#pragma once

#include <cstdint>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/Function/Function.h"

// What another format can't show is drawn into a picture of its own.

namespace vnx::PDF {

class IElementReader;
class Shading;
class SoftMask;

/// Premultiplied BGRA pixels without padding, and the way to them.
struct PictureFrame {
    uint8_t* pixels = nullptr;
    int width = 0, height = 0;
    Common::Matrix2D to_pixels;
    CommonRect box;  ///< nothing is drawn outside it; in the space that `to_pixels` begins in
};

/// `matrix` leads from the shading's own space to that of the box.
void DrawShading(const Shading& shading, const Common::Matrix2D& matrix, bool paint_background,
                 const PictureFrame& frame);
/// All that the reader brings.
void DrawElements(IElementReader& reader, const PictureFrame& frame);

/// Opaque grays, as light as the mask lets things show before its transfer function. `matrix` leads to the space of the
/// box from that of the mask's group, before the group's own /Matrix. The pixels must be zeros.
void DrawSoftMask(const SoftMask& mask, const Common::Matrix2D& matrix, const PictureFrame& frame);
/// From a gray to what shows. Null for a mask without one, or with one that can't be used.
Function GetTransferFunction(const SoftMask& mask);

}  // namespace vnx::PDF
