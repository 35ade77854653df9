#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Common/Export.h"
#include "Platform/Sandbox.h"

namespace vnx::Platform {

struct Program {
    std::vector<std::string> command;      ///< a path, or a name to find on the PATH, then the arguments; no shell
    std::vector<std::string> environment;  ///< "NAME=value": added to ours, or in place of it
    std::string folder;                    ///< to start in; empty means ours
    std::chrono::milliseconds time_limit = std::chrono::minutes(10);
    uint64_t memory_limit = UINT64_MAX;  ///< in bytes, for each process that it starts
    std::optional<Sandbox> sandbox;      ///< as far as the system has one

    /// Gets what the program says while it runs, its errors where they come: the result then has neither.
    std::function<void(std::string_view text)> listener;
};

struct ProgramResult {
    /// The exit status, or 128 plus the number of the signal that ended the program. None where the host ignores
    /// SIGCHLD or collects all children itself: what the program made tells how it went.
    std::optional<int> status;
    bool was_stopped = false;  ///< it had reached its time limit
    std::string output, errors;
};

/// Runs a program to its end. At its time limit, and when we are killed, all that it started and kept in its process
/// group ends with it. It reads an empty input and shares no other open file with us. Throws Common::IOException when
/// it can't be started.
VNX_API ProgramResult RunProgram(const Program& program);

}  // namespace vnx::Platform
