#pragma once

#include <atomic>
#include <cstddef>

namespace vnx::Common {

/// Threads are numbered as they first ask. The number picks a slot, so that threads keep out of each other's way.
inline size_t GetThreadIndex() {
    static std::atomic<size_t> thread_count = 0;
    static thread_local const size_t index = thread_count++;
    return index;
}

}  // namespace vnx::Common
