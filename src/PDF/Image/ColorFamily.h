#pragma once

#include "PDF/Image/ImageBase.h"

namespace vnx::PDF {

/// The kinds of samples that image files can hold as they are.
enum class ColorFamily { e_gray, e_rgb, e_cmyk, e_other };

/// An ICC space counts as its alternate.
inline ColorSpace::Type ResolvedType(const ColorSpace& space) {
    return space.GetType() == ColorSpace::e_icc ? space.GetAlternateColorSpace().GetType() : space.GetType();
}

inline ColorFamily FamilyOf(const ColorSpace& space) {
    const auto with_components = [&](int count, ColorFamily family) {
        return space.GetComponentNum() == count ? family : ColorFamily::e_other;
    };
    switch (ResolvedType(space)) {
        case ColorSpace::e_device_gray:
        case ColorSpace::e_cal_gray:
            return with_components(1, ColorFamily::e_gray);
        case ColorSpace::e_device_rgb:
        case ColorSpace::e_cal_rgb:
            return with_components(3, ColorFamily::e_rgb);
        case ColorSpace::e_device_cmyk:
            return with_components(4, ColorFamily::e_cmyk);
        default:
            return ColorFamily::e_other;
    }
}

/// A stencil is gray, whatever its dictionary says.
inline ColorSpace ColorSpaceOf(const ImageBase& image) {
    return image.IsImageMask() ? ColorSpace::CreateDeviceGray() : image.GetImageColorSpace();
}

/// The kind of file that shows the image's samples as the page does. Calibrated gray can be far from a screen's.
VNX_API ColorFamily FileFamilyOf(const ImageBase& image);

/// Whether a page shows the XObject in its own colours, and not in those of the page's default colour spaces.
VNX_API bool HasOwnColors(const ImageBase& image);

}  // namespace vnx::PDF
