#pragma once

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <string>

#include "Timing.h"

namespace vnx::Bench {

/// Runs `work` in a process of its own, so that this one stays small, and returns its peak memory in megabytes.
template <class Work>
double InChild(Work work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        _exit(0);
    }
    int status = 0;
    rusage usage{};
    wait4(child, &status, 0, &usage);
    return status == 0 ? usage.ru_maxrss / 1024.0 : NAN;
}

/// Prints the time and the peak memory of a program.
inline void TimeProgram(std::vector<std::string> command, int runs = 3) {
    std::vector<char*> arguments;
    for (std::string& word : command)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);

    double megabytes = 0;
    const double seconds = Seconds(
        [&] {
            megabytes = InChild([&] {
                for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
                    dup2(open("/dev/null", O_WRONLY), stream);
                _exit(execvp(arguments[0], arguments.data()));
            });
        },
        runs);
    std::printf(" %7.0f ms %4.0f MB", seconds * 1000, megabytes);
}

}  // namespace vnx::Bench
