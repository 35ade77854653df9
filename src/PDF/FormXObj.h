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

class ColorSpace;

/// A read-only view of a form XObject: what one asks before entering it.
class VNX_API FormXObj {
public:
    explicit FormXObj(SDF::Obj* form = nullptr) : mp_form(form) {}

    SDF::Obj* GetSDFObj() const { return mp_form; }

    /// In form space, as written. False, and a box of zeros, unless /BBox holds four numbers.
    bool GetBBox(CommonRect& box) const;
    Common::Matrix2D GetMatrix() const;

    /// Writes only those of the two flags that the group has.
    bool IsTransparencyGroup(bool* isolated = nullptr, bool* knockout = nullptr) const;
    /// DeviceCMYK when the form names none.
    ColorSpace GetGroupColorSpace() const;
    /// Colour plus alpha: 4 for a DeviceRGB group, 5 for a DeviceCMYK one, else the default.
    int GetGroupChannelCount(int default_count) const;

private:
    SDF::Obj* FindGroupEntry(const char* key) const;

    SDF::Obj* mp_form;
};

enum class XObjectKind { e_image, e_form, e_unsupported };

/// Goes by /Subtype. Without one, /BitsPerComponent makes an image and all else is a form.
VNX_API XObjectKind GetXObjectKind(SDF::Obj* xobject);

}  // namespace vnx::PDF
