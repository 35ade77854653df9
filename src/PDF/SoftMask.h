#pragma once

#include "Common/Export.h"

namespace vnx {
class CommonRect;
}
namespace vnx::Common {
class Matrix2D;
}
namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

class ColorPt;
class ColorSpace;

/// A read-only view of a soft-mask dictionary, the /SMask of an extended graphics state.
class VNX_API SoftMask {
public:
    SoftMask() = default;
    explicit SoftMask(SDF::Obj* dict);

    /// /S is a name, /G a stream, and that has a /Group dictionary.
    bool IsValid() const { return mp_dict != nullptr; }
    /// Null when the mask is not valid.
    SDF::Obj* GetSDFObj() const { return mp_dict; }
    SDF::Obj* GetGroupForm() const { return mp_form; }

    /// The group's own; empty when it names none.
    ColorSpace GetColorSpace() const;
    /// False, and a box of zeros, when the form has no /BBox.
    bool GetBBox(CommonRect& box) const;
    Common::Matrix2D GetMatrix() const;
    SDF::Obj* GetTransferFunct() const;
    /// Otherwise the mask is the group's luminosity.
    bool IsAlpha() const;
    /// False without a /BC array. One that doesn't fit the colour space gives zeros.
    bool GetBackdropColor(ColorPt& color) const;

private:
    SDF::Obj* mp_dict = nullptr;
    SDF::Obj* mp_form = nullptr;
    SDF::Obj* mp_group = nullptr;
    SDF::Obj* mp_subtype = nullptr;
};

}  // namespace vnx::PDF
