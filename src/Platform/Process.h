#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace vnx::Platform {

/// What temporary files and cache folders carry in their names, so that a later process can tell whose they were.
struct ProcessIdentity {
    uint32_t id;
    int64_t start_time;  ///< seconds since 1970
    std::string text;    ///< "id-start_time"
};

ProcessIdentity GetProcessIdentity();

/// A mark of when the process started, in the system's own unit; 0 when no such process runs.
uint64_t GetProcessStartTime(uint32_t process_id);

/// Lets the process have so many files open, as far as the system allows. It never lowers the limit.
void RaiseOpenFileLimit(uint64_t count);

/// The file that this code was loaded from.
std::string GetLibraryPath();

/// The text for the last system call that failed on this thread.
std::string FormatSystemError();

/// Unpredictable bytes.
void FillRandom(std::span<uint8_t> bytes);
/// A random UUID in its canonical form.
std::string NewUuid();

}  // namespace vnx::Platform
