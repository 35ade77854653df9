#include "PDF/Color/CMS/ColorProfile.h"

#include <algorithm>

#include "PDF/Color/CMS/LCMSHandles.h"

namespace vnx::CMS {

namespace {

// Both in the order of our enumerations, whose last value is "none of these".
constexpr cmsProfileClassSignature e_classes[] = {cmsSigInputClass,      cmsSigDisplayClass, cmsSigOutputClass,
                                                  cmsSigColorSpaceClass, cmsSigLinkClass,    cmsSigAbstractClass,
                                                  cmsSigNamedColorClass};
constexpr cmsColorSpaceSignature e_spaces[] = {cmsSigGrayData, cmsSigRgbData, cmsSigCmykData, cmsSigLabData};

constexpr size_t e_version_offset = 8;

}  // namespace

ProfilePtr ColorProfile::Open(std::vector<uint8_t> data) {
    const ProfileHandle handle = OpenProfile(data);
    if (!handle)
        return nullptr;

    const cmsColorSpaceSignature space = cmsGetColorSpace(handle.get());
    ColorProfile profile;
    profile.m_data = std::move(data);
    profile.m_component_num = static_cast<int>(cmsChannelsOf(space));
    profile.m_device_class = DeviceClass(std::ranges::find(e_classes, cmsGetDeviceClass(handle.get())) - e_classes);
    profile.m_space = Space(std::ranges::find(e_spaces, space) - e_spaces);
    return std::make_shared<const ColorProfile>(std::move(profile));
}

void ColorProfile::GetVersion(uint8_t& major, uint8_t& minor) const {
    major = m_data[e_version_offset];
    minor = m_data[e_version_offset + 1];
}

}  // namespace vnx::CMS
