/*
 * Decides whether an image's samples may stand in a file unchanged, and measures calibrated gray
 * instead of judging it by its type.
 */
#include "PDF/Image/ColorFamily.h"

#include <cmath>

#include "PDF/Image/Image.h"

namespace vnx::PDF {

ColorFamily FileFamilyOf(const ImageBase& image) {
    const ColorSpace space = ColorSpaceOf(image);
    const ColorFamily family = FamilyOf(space);
    if (family != ColorFamily::e_gray || ResolvedType(space) != ColorSpace::e_cal_gray)
        return family;
    constexpr double e_most_difference = 0.05;  // that of the usual gamma of 2.2 is 0.03
    // Mid-gray is the probe: a result of 0.53 keeps the gray family, while 0.56 gives e_other.
    ColorPt gray;
    space.Convert2Gray(0.5, gray);
    return std::abs(gray.Get(0) - 0.5) < e_most_difference ? family : ColorFamily::e_other;
}

bool HasOwnColors(const ImageBase& image) {
    SDF::Obj* const object = image.GetImageXObject();
    return !object || image.IsImageMask() || image.GetImageColorSpace() == Image(object).GetImageColorSpace();
}

}  // namespace vnx::PDF
