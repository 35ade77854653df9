#pragma once

#include <cerrno>

#include "Platform/Process.h"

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

/// The message for a write that has just failed.
inline std::string WriteError() { return "Error writing to the file: " + FormatSystemError(); }

}  // namespace vnx::Platform
