#pragma once

#include <chrono>
#include <string>
#include <vector>

namespace vnx::Platform {

struct Program {
    std::vector<std::string> command;      ///< a path, or a name to find on the PATH, then the arguments; no shell
    std::vector<std::string> environment;  ///< "NAME=value": added to ours, or in place of it
    std::string folder;                    ///< to start in; empty means ours
    std::chrono::milliseconds time_limit = std::chrono::minutes(10);
};

struct ProgramResult {
    int status = 0;            ///< the exit status, or 128 plus the number of the signal that ended the program
    bool was_stopped = false;  ///< it had reached its time limit
    std::string output, errors;
};

/// Runs a program to its end. At its time limit, and when we are killed, all that it started and kept in its process
/// group ends with it. It reads an empty input and shares no other open file with us. Throws Common::IOException when
/// it can't be started.
ProgramResult RunProgram(const Program& program);

}  // namespace vnx::Platform
