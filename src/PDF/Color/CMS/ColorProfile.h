#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace vnx::CMS {

/// An ICC profile: its bytes, and what its header says. It never changes.
class ColorProfile {
public:
    enum DeviceClass { e_input, e_display, e_output, e_color_space, e_link, e_abstract, e_named_color, e_other_class };
    enum Space { e_gray, e_rgb, e_cmyk, e_lab, e_other_space };

    /// Null if the data is no profile.
    static std::shared_ptr<const ColorProfile> Open(std::vector<uint8_t> data);
    /// Of data that is known to be one. Little CMS, which takes long to load, isn't asked.
    static std::shared_ptr<const ColorProfile> ReadHeader(std::vector<uint8_t> data);

    std::span<const uint8_t> GetData() const { return m_data; }
    int GetComponentNum() const { return m_component_num; }
    /// Version 2.1 is 2 and 0x10.
    void GetVersion(uint8_t& major, uint8_t& minor) const;
    DeviceClass GetDeviceClass() const { return m_device_class; }
    Space GetColorSpace() const { return m_space; }

private:
    ColorProfile() = default;

    std::vector<uint8_t> m_data;
    int m_component_num = 0;
    DeviceClass m_device_class = e_other_class;
    Space m_space = e_other_space;
};

using ProfilePtr = std::shared_ptr<const ColorProfile>;

}  // namespace vnx::CMS
