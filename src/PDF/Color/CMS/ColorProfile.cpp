#include "PDF/Color/CMS/ColorProfile.h"

#include <algorithm>

#include "PDF/Color/CMS/LCMSHandles.h"

namespace vnx::CMS {

namespace {

// Both in the order of our enumerations, whose last value is "none of these". A file may hold any number.
constexpr uint32_t e_classes[] = {cmsSigInputClass, cmsSigDisplayClass,  cmsSigOutputClass,    cmsSigColorSpaceClass,
                                  cmsSigLinkClass,  cmsSigAbstractClass, cmsSigNamedColorClass};
constexpr uint32_t e_spaces[] = {cmsSigGrayData, cmsSigRgbData, cmsSigCmykData, cmsSigLabData};

constexpr size_t e_version_offset = 8;

}  // namespace

ProfilePtr ColorProfile::Open(std::vector<uint8_t> data) {
    const ProfileHandle handle = OpenProfile(data);
    if (!handle)
        return nullptr;

    const uint32_t space = cmsGetColorSpace(handle.get()), device_class = cmsGetDeviceClass(handle.get());
    ColorProfile profile;
    profile.m_data = std::move(data);
    profile.m_component_num = static_cast<int>(cmsChannelsOf(cmsColorSpaceSignature(space)));
    profile.m_device_class = DeviceClass(std::ranges::find(e_classes, device_class) - e_classes);
    profile.m_space = Space(std::ranges::find(e_spaces, space) - e_spaces);
    return std::make_shared<const ColorProfile>(std::move(profile));
}

void ColorProfile::GetVersion(uint8_t& major, uint8_t& minor) const {
    major = m_data[e_version_offset];
    minor = m_data[e_version_offset + 1];
}

}  // namespace vnx::CMS
