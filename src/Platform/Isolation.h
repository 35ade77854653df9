#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

namespace vnx::Platform {

/// Runs `work` in a copy of this process, so that it can crash, leak or spin without harm, and returns its bytes.
/// None when it died or used up its seconds. What it throws is thrown again here, as a plain Common::Exception.
/// The copy has no other threads: `work` must need no lock that one of them may hold, except the heap's.
std::optional<std::vector<uint8_t>> RunIsolated(const std::function<std::vector<uint8_t>()>& work, int cpu_seconds);

}  // namespace vnx::Platform
