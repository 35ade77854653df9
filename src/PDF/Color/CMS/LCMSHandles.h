#pragma once

#include <lcms2.h>

#include <cstdint>
#include <span>

#include "Common/Owned.h"

namespace vnx::CMS {

/// Our own, so that the host's use of the library is not disturbed. It keeps quiet about errors and is never freed:
/// transforms live as long as the colour spaces that hold them.
inline cmsContext GetContext() {
    static const cmsContext context = [] {
        const cmsContext created = cmsCreateContext(nullptr, nullptr);
        cmsSetLogErrorHandlerTHR(created, [](cmsContext, cmsUInt32Number, const char*) {});
        return created;
    }();
    return context;
}

/// The library reads a profile's tags lazily, so an open profile is never shared between threads.
using ProfileHandle = Common::Owned<void, cmsCloseProfile>;

inline ProfileHandle OpenProfile(std::span<const uint8_t> data) {
    if (data.empty() || data.size() > UINT32_MAX)
        return nullptr;
    return ProfileHandle(cmsOpenProfileFromMemTHR(GetContext(), data.data(), data.size()));
}

}  // namespace vnx::CMS
