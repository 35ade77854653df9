#include "PDF/FormXObj.h"

#include "PDF/Color/ColorSpace.h"
#include "PDF/Rect.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

bool FormXObj::GetBBox(CommonRect& box) const {
    SDF::Obj* array = mp_form ? mp_form->FindArray("BBox") : nullptr;
    const bool is_box = StartsWithNumbers(array, 4);
    box = is_box ? Rect(array) : Rect();
    return is_box;
}

Common::Matrix2D FormXObj::GetMatrix() const {
    return MatrixFromArray(mp_form ? mp_form->FindArray("Matrix") : nullptr);
}

bool FormXObj::IsTransparencyGroup(bool* isolated, bool* knockout) const {
    const SDF::Obj* group = mp_form ? mp_form->FindDict("Group") : nullptr;
    if (!group || group->FindName("S") != "Transparency")
        return false;
    if (isolated)
        *isolated = group->FindBool("I", *isolated);
    if (knockout)
        *knockout = group->FindBool("K", *knockout);
    return true;
}

ColorSpace FormXObj::GetGroupColorSpace() const {
    SDF::Obj* space = FindGroupEntry("CS");
    return space ? ColorSpace(space) : ColorSpace::CreateDeviceCMYK();
}

int FormXObj::GetGroupChannelCount(int default_count) const {
    const ColorSpace::Type type = ColorSpace::GetType(FindGroupEntry("CS"));
    return type == ColorSpace::e_device_rgb ? 4 : type == ColorSpace::e_device_cmyk ? 5 : default_count;
}

SDF::Obj* FormXObj::FindGroupEntry(const char* key) const {
    const SDF::Obj* group = mp_form ? mp_form->FindDict("Group") : nullptr;
    return group ? group->FindObj(key) : nullptr;
}

XObjectKind GetXObjectKind(SDF::Obj* xobject) {
    if (!xobject || !xobject->IsStream())
        return XObjectKind::e_unsupported;
    const std::string_view subtype = xobject->FindName("Subtype");
    if (subtype == "Image" || (subtype.empty() && xobject->FindObj("BitsPerComponent")))
        return XObjectKind::e_image;
    const bool is_form = (subtype == "Form" || subtype.empty()) && xobject->FindName("Subtype2") != "PS";
    return is_form ? XObjectKind::e_form : XObjectKind::e_unsupported;
}

}  // namespace vnx::PDF
