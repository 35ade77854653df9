#pragma once

#include <xmmintrin.h>

#include <mutex>

namespace vnx::Common {

/// Locks a mutex that readers on several threads hold often, and mostly for microseconds. It tries for a moment before
/// it sleeps, since being put to sleep and woken takes far longer than such a wait.
template <class Mutex>
[[nodiscard]] std::unique_lock<Mutex> LockBriefly(Mutex& mutex) {
    constexpr int e_longest_wait = 512;  // in pauses; all waits together last some 30 microseconds
    for (int wait = 1; wait <= e_longest_wait; wait *= 2) {
        if (mutex.try_lock())
            return {mutex, std::adopt_lock};
        for (int i = 0; i < wait; ++i)
            _mm_pause();
    }
    return std::unique_lock(mutex);
}

}  // namespace vnx::Common
