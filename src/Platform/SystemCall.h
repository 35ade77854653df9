#pragma once

#include <cerrno>

#include "Common/Exception.h"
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

/// Throws if the last call failed for want of descriptors or memory, which says nothing about the file.
inline void CheckExhaustion(const std::string& path) {
    VNX_CHECK_AS(Common::IOException, errno != EMFILE && errno != ENFILE && errno != ENOMEM,
                 "Unable to open " + path + ": " + FormatSystemError());
}

/// The message for a write that has just failed.
inline std::string WriteError() { return "Error writing to the file: " + FormatSystemError(); }

}  // namespace vnx::Platform
