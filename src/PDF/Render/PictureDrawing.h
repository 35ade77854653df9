#pragma once

#include <cstdint>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"

// What another format can't show is drawn into a picture of its own.

namespace vnx::PDF {

class IElementReader;
class Shading;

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

}  // namespace vnx::PDF
