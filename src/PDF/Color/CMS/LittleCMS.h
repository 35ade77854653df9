#pragma once

#include <array>
#include <mutex>
#include <string_view>
#include <unordered_map>

#include "PDF/Color/CMS/ColorTransform.h"
#include "PDF/Color/DeviceModel.h"

namespace vnx::CMS {

/// The colour-management service: a profile for each device model, and the transforms into them.
/// Its profiles never change; other profiles make another service.
class LittleCMS {
public:
    using DeviceModel = PDF::Color::DeviceModel;
    /// In the order of DeviceModel.
    using Profiles = std::array<ProfilePtr, 3>;

    explicit LittleCMS(Profiles profiles);

    const Profiles& GetProfiles() const { return m_profiles; }

    /// There is one from gray to RGB and to CMYK, and between RGB and CMYK. Otherwise null.
    const ColorTransform* GetTransform(DeviceModel from, DeviceModel to) const {
        return m_device_transforms[int(from)][int(to)].get();
    }

    /// Null if the profiles can't be joined. Profiles with the same bytes get the same transform: producers embed one
    /// profile with every image, and making a transform takes milliseconds.
    TransformPtr CreateTransform(const ProfilePtr& from, DeviceModel to) const;

private:
    struct Cached {
        ProfilePtr profile;  // owns the bytes of the key
        TransformPtr transform;
    };

    Profiles m_profiles;
    TransformPtr m_device_transforms[3][3];

    mutable std::mutex m_cache_mutex;
    mutable std::unordered_map<std::string_view, Cached> m_cache[3];
};

}  // namespace vnx::CMS
