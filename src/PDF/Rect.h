#pragma once

#include "Common/CommonRect.h"
#include "Common/Export.h"
#include "Common/Matrix2D.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// A rectangle, not necessarily normalised, that remembers the PDF array it was read from.
class VNX_API Rect : public CommonRect {
public:
    Rect() : CommonRect(0, 0, 0, 0) {}
    Rect(double left, double bottom, double right, double top) : CommonRect(left, bottom, right, top) {}
    Rect(const CommonRect& rect) : CommonRect(rect) {}
    explicit Rect(SDF::Obj* array) : Rect() { Attach(array); }

    /// Reads the first four numbers of `array` and keeps it for Update. Null only zeroes the coordinates.
    void Attach(SDF::Obj* array);

    /// Writes the coordinates into `array`, or into the attached one. False unless that has exactly four elements.
    bool Update(SDF::Obj* array = nullptr);

    SDF::Obj* mp_rect = nullptr;
};

/// The matrix in an array of six numbers; the identity for null and for anything shorter.
VNX_API Common::Matrix2D MatrixFromArray(SDF::Obj* array);

}  // namespace vnx::PDF
