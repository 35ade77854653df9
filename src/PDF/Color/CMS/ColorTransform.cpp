#include "PDF/Color/CMS/ColorTransform.h"

#include "Common/Fractions.h"
#include "PDF/Color/CMS/LCMSHandles.h"

namespace vnx::CMS {

namespace {

cmsUInt32Number GetPixelFormat(const ProfileHandle& profile) {
    const cmsColorSpaceSignature space = cmsGetColorSpace(profile.get());
    return COLORSPACE_SH(_cmsLCMScolorSpace(space)) | CHANNELS_SH(cmsChannelsOf(space)) | BYTES_SH(1);
}

}  // namespace

TransformPtr ColorTransform::Create(const ColorProfile& from, const ColorProfile& to) {
    const ProfileHandle source = OpenProfile(from.GetData()), target = OpenProfile(to.GetData());
    if (!source || !target)
        return nullptr;

    // The grid of an optimised transform has no point on the gray axis of Lab, and white would get a tint.
    const cmsUInt32Number flags = from.GetColorSpace() == ColorProfile::e_lab ? cmsFLAGS_NOOPTIMIZE : 0;
    std::shared_ptr<ColorTransform> transform(new ColorTransform(from.GetComponentNum(), to.GetComponentNum()));
    transform->mp_handle = cmsCreateTransformTHR(GetContext(), source.get(), GetPixelFormat(source), target.get(),
                                                 GetPixelFormat(target), INTENT_PERCEPTUAL, flags);
    return transform->mp_handle ? transform : nullptr;
}

ColorTransform::~ColorTransform() {
    if (mp_handle)
        cmsDeleteTransform(mp_handle);
}

void ColorTransform::Transform(const double* in, double* out) const {
    uint8_t source[cmsMAXCHANNELS], target[cmsMAXCHANNELS];
    for (int i = 0; i < m_in_channels; ++i)
        source[i] = TruncateToByte(in[i]);
    Transform(source, 1, target);
    for (int i = 0; i < m_out_channels; ++i)
        out[i] = target[i] / 255.0;
}

void ColorTransform::Transform(const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    cmsDoTransform(mp_handle, in, out, static_cast<cmsUInt32Number>(pixel_count));
}

}  // namespace vnx::CMS
