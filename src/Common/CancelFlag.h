#pragma once

#include <atomic>

namespace vnx::Common {

/// Long work takes a pointer to one, which may be null. The caller owns it and sets it from any thread.
using CancelFlag = std::atomic<bool>;

inline bool IsCancelled(const CancelFlag* flag) { return flag && flag->load(std::memory_order_relaxed); }

}  // namespace vnx::Common
