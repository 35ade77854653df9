#include "PDF/Image/Matte.h"

#include "Common/Fractions.h"
#include "PDF/Utility/ObjReading.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

ColorSpace GetBaseSpace(const ImageBase& image) {
    const ColorSpace space = image.GetImageColorSpace();
    return space.GetType() == ColorSpace::e_indexed ? space.GetBaseColorSpace() : space;
}

}  // namespace

std::optional<ColorPt> FindMatte(const ImageBase& image) {
    const SDF::Obj* const soft_mask = image.GetSoftMask();
    const SDF::Obj* const matte = soft_mask ? soft_mask->FindArray("Matte") : nullptr;
    if (!matte)
        return std::nullopt;
    const int components = GetBaseSpace(image).GetComponentNum();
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
    GetBaseSpace(image).Convert2RGB(*color, rgb);
    for (int i = 0; i < 3; ++i)
        m_matte[i] = TruncateToByte(rgb.Get(i));
}

}  // namespace vnx::PDF
