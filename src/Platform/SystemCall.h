#pragma once

#include <cerrno>

namespace vnx::Platform {

/// Makes a system call again for as long as a signal interrupts it.
template <class Call>
auto Uninterrupted(Call&& call) {
    for (;;) {
        const auto result = call();
        if (result != -1 || errno != EINTR)
            return result;
    }
}

}  // namespace vnx::Platform
