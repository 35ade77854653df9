#pragma once

#include <atomic>
#include <mutex>

#include "PDF/Color/CMS/LittleCMS.h"
#include "PDF/Color/ColorManagement.h"

namespace vnx::CMS {

/// The transforms of one colour space into the device models. Each is tried once, when it is first needed: a space
/// that was first used without colour management stays without it.
class LazyTransforms {
public:
    /// Null if there is none. `get_profile()` is called under a lock, and only while colour management is on.
    template <class GetProfile>
    const ColorTransform* Get(PDF::Color::DeviceModel target, GetProfile get_profile) const {
        Slot& slot = m_slots[int(target)];
        if (!slot.is_tried.load(std::memory_order_acquire)) {
            const std::lock_guard lock(m_mutex);
            const auto service = slot.is_tried ? nullptr : GetService();
            if (service)
                slot.transform = service->CreateTransform(get_profile(), target);
            slot.is_tried.store(true, std::memory_order_release);
        }
        return slot.transform.get();
    }

private:
    struct Slot {
        std::atomic<bool> is_tried = false;
        TransformPtr transform;
    };

    mutable std::mutex m_mutex;
    mutable Slot m_slots[3];
};

}  // namespace vnx::CMS
