#include "PDF/SoftMask.h"

#include "PDF/Color/ColorSpace.h"
#include "PDF/Color/DeviceSpace.h"
#include "PDF/FormXObj.h"
#include "PDF/Rect.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

SoftMask::SoftMask(SDF::Obj* dict) {
    if (!dict)
        return;
    mp_subtype = dict->FindObj("S", SDF::Obj::e_name);
    mp_form = dict->FindStream("G");
    mp_group = mp_form ? mp_form->FindDict("Group") : nullptr;
    if (mp_subtype && mp_group)
        mp_dict = dict;
}

ColorSpace SoftMask::GetColorSpace() const {
    if (SDF::Obj* space = mp_group ? mp_group->FindObj("CS") : nullptr)
        return ColorSpace(space);

    // A group that names none still has the one that its backdrop is written in.
    const SDF::Obj* backdrop = mp_dict ? mp_dict->FindArray("BC") : nullptr;
    return Color::GetDeviceSpace(backdrop ? static_cast<int>(backdrop->Size()) : 0);
}

bool SoftMask::GetBBox(CommonRect& box) const { return FormXObj(mp_form).GetBBox(box); }

Common::Matrix2D SoftMask::GetMatrix() const { return FormXObj(mp_form).GetMatrix(); }

SDF::Obj* SoftMask::GetTransferFunct() const { return mp_dict ? mp_dict->FindObj("TR") : nullptr; }

bool SoftMask::IsAlpha() const { return mp_subtype && mp_subtype->IsName("Alpha"); }

bool SoftMask::GetBackdropColor(ColorPt& color) const {
    const SDF::Obj* backdrop = mp_dict ? mp_dict->FindArray("BC") : nullptr;
    if (!backdrop)
        return false;
    const ColorSpace space = GetColorSpace();
    const int count = space.IsNull() ? 0 : space.GetComponentNum();
    color = ColorPt();
    color.SetColorantNum(count);
    if (backdrop->Size() == static_cast<size_t>(count))
        for (int i = 0; i < count; ++i)
            color.Set(i, backdrop->GetAt(i)->GetNumber());
    return true;
}

}  // namespace vnx::PDF
