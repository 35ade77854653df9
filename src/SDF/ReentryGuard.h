#pragma once

#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::SDF {

/// Notes that this thread is loading or decoding something, and throws if that work comes to need its own result: an
/// object stream whose /Length is one of its members, for example.
class ReentryGuard {
public:
    explicit ReentryGuard(const void* subject) : mp_subject(subject), mp_outer(tp_innermost) {
        int depth = 0;
        for (const ReentryGuard* guard = mp_outer; guard; guard = guard->mp_outer)
            VNX_CHECK(guard->mp_subject != subject && ++depth < Common::Limits::e_max_resource_nesting,
                      "Exceeds maximum nesting level");
        tp_innermost = this;
    }
    ~ReentryGuard() { tp_innermost = mp_outer; }

    ReentryGuard(const ReentryGuard&) = delete;
    ReentryGuard& operator=(const ReentryGuard&) = delete;

private:
    static inline thread_local const ReentryGuard* tp_innermost = nullptr;

    const void* mp_subject;
    const ReentryGuard* mp_outer;
};

}  // namespace vnx::SDF
