#pragma once

#include <chrono>
#include <thread>

namespace vnx::Test {

/// Returns true as soon as the claim holds, and false when it doesn't within a minute.
template <class Claim>
[[nodiscard]] bool WaitUntil(Claim claim) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!claim()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

}  // namespace vnx::Test
