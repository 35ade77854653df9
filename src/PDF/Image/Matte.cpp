#include "PDF/Image/Matte.h"

#include "Common/Fractions.h"
#include "PDF/Color/SpaceQueries.h"
#include "PDF/Utility/ObjReading.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

std::optional<ColorPt> FindMatte(const ImageBase& image) {
    const SDF::Obj* const soft_mask = image.GetSoftMask();
    const SDF::Obj* const matte = soft_mask ? soft_mask->FindArray("Matte") : nullptr;
    if (!matte)
        return std::nullopt;
    const int components = ResolveIndexed(image.GetImageColorSpace()).GetComponentNum();
    if (matte->Size() != size_t(components))
        return std::nullopt;
    ColorPt color;
    color.SetColorantNum(components);
    for (int i = 0; i < components; ++i)
        color.Set(i, NumberAt(matte, i, 0));
    return color;
}

MatteRemover::MatteRemover(const ImageBase& image) {
    const std::optional<ColorPt> color = FindMatte(image);
    m_has_matte = color.has_value();
    if (!m_has_matte)
        return;
    ColorPt rgb;
    ResolveIndexed(image.GetImageColorSpace()).Convert2RGB(*color, rgb);
    for (int i = 0; i < 3; ++i)
        m_matte[i] = TruncateToByte(rgb.Get(i));
}

}  // namespace vnx::PDF
