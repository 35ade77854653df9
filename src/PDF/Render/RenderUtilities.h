#pragma once

#include <vector>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

class ColorSpace;

/// How many channels to composite in: 4 for BGRA, 5 for CMYK with alpha. The two device spaces decide for themselves;
/// for any other, or none, simulated overprint asks for CMYK.
int GetBlendingModel(const ColorSpace& space, bool overprint);
/// By the colour space of the page's transparency group. `page_dict` may be null.
int GetPageBlendingModel(const SDF::Obj* page_dict, bool overprint);

/// The depth itself when an image may have it (0 stands for unknown), else -16.
int ValidateBitsPerComponent(int bpc);

struct PixelRect {
    int x, y, width, height;
    bool operator==(const PixelRect&) const = default;
};

/// In pixels.
struct PixelMargins {
    double left, top, right, bottom;
};

/// The parts of a buffer that colour post-processing applies to; they don't overlap. Each pointer may be null:
/// `page_box`, in page space, and `clip`, in pixels, narrow the area; with `margins` only those bands of it count.
std::vector<PixelRect> GetPostProcessRects(const Common::Matrix2D& device_matrix, int width, int height,
                                           const CommonRect* page_box, const PixelMargins* margins,
                                           const CommonRect* clip);

}  // namespace vnx::PDF
