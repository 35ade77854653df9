#pragma once

#include <string>
#include <vector>

namespace vnx::Platform {

/// What a program may touch that opens files of strangers: these places, and no network.
struct Sandbox {
    // Files, and folders with all that is in them. What doesn't exist is passed over.
    std::vector<std::string> readable;  ///< Programs and libraries in there may run.
    std::vector<std::string> writable;
    /// Folders to make them in, and to remove them from. Without any, it can't talk to this machine's other programs.
    std::vector<std::string> for_sockets;
};

/// Whether this system can keep programs in a sandbox. It takes a kernel with Landlock and seccomp, but no rights and
/// no namespaces.
bool HasSandbox();

/// Puts this thread, and each program that it starts, into the sandbox for good. False when the system can't do it all:
/// what it can do is done.
bool EnterSandbox(const Sandbox& sandbox);

}  // namespace vnx::Platform
