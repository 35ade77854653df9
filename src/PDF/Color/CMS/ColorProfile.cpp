#include "PDF/Color/CMS/ColorProfile.h"

#include <algorithm>

#include "Common/ByteOrder.h"
#include "PDF/Color/CMS/LCMSHandles.h"

namespace vnx::CMS {

namespace {

// Both in the order of our enumerations, whose last value is "none of these". A file may hold any number.
constexpr uint32_t e_classes[] = {cmsSigInputClass, cmsSigDisplayClass,  cmsSigOutputClass,    cmsSigColorSpaceClass,
                                  cmsSigLinkClass,  cmsSigAbstractClass, cmsSigNamedColorClass};
constexpr uint32_t e_spaces[] = {cmsSigGrayData, cmsSigRgbData, cmsSigCmykData, cmsSigLabData};
constexpr int e_component_nums[] = {1, 3, 4, 3};

constexpr size_t e_version_offset = 8, e_class_offset = 12, e_space_offset = 16;

}  // namespace

ProfilePtr ColorProfile::Open(std::vector<uint8_t> data) {
    return OpenProfile(data) ? ReadHeader(std::move(data)) : nullptr;
}

ProfilePtr ColorProfile::ReadHeader(std::vector<uint8_t> data) {
    const auto space = static_cast<uint32_t>(Common::ReadBigEndian(data, e_space_offset, 4)),
               device_class = static_cast<uint32_t>(Common::ReadBigEndian(data, e_class_offset, 4));
    ColorProfile profile;
    profile.m_data = std::move(data);
    profile.m_device_class = DeviceClass(std::ranges::find(e_classes, device_class) - e_classes);
    profile.m_space = Space(std::ranges::find(e_spaces, space) - e_spaces);
    profile.m_component_num = profile.m_space == e_other_space
                                  ? static_cast<int>(cmsChannelsOf(cmsColorSpaceSignature(space)))
                                  : e_component_nums[profile.m_space];
    return std::make_shared<const ColorProfile>(std::move(profile));
}

void ColorProfile::GetVersion(uint8_t& major, uint8_t& minor) const {
    major = m_data[e_version_offset];
    minor = m_data[e_version_offset + 1];
}

}  // namespace vnx::CMS
