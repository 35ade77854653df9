#include "Platform/Process.h"

#include <dlfcn.h>
#include <signal.h>
#include <sys/random.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>
#include <ctime>

#include "Common/Ascii.h"
#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/HexText.h"
#include "Platform/File.h"
#include "Platform/SystemCall.h"

namespace vnx::Platform {
namespace {

/// Empty when the process is hidden from us, or has just ended.
std::string ReadProcessStatus(uint32_t process_id) {
    uint8_t line[1024];
    try {
        const auto file = File::Open("/proc/" + std::to_string(process_id) + "/stat", File::e_read);
        return Common::ToStdString({line, file ? file->ReadAt(0, line) : 0});
    } catch (const Common::IOException&) {
        return {};
    }
}

}  // namespace

ProcessIdentity GetProcessIdentity() {
    static const int64_t start_time = std::time(nullptr);
    const uint32_t id = getpid();  // asked each time: the host may have forked
    return {id, start_time, std::to_string(id) + "-" + std::to_string(start_time)};
}

uint64_t GetProcessStartTime(uint32_t process_id) {
    if (process_id == 0 || process_id > INT_MAX || (kill(process_id, 0) != 0 && errno != EPERM))
        return 0;

    // The start time is field 22. Field 2 is the name in parentheses, which may itself hold any character.
    const std::string status = ReadProcessStatus(process_id);
    size_t at = status.rfind(')');
    for (int field = 3; field <= 22 && at != std::string::npos; ++field)
        at = status.find(' ', at + 1);
    uint64_t ticks = 0;
    if (at != std::string::npos)
        std::from_chars(status.data() + at + 1, status.data() + status.size(), ticks);
    return std::max<uint64_t>(ticks, 1);
}

void RaiseOpenFileLimit(uint64_t count) {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur >= count)
        return;
    limit.rlim_cur = std::min<rlim_t>(count, limit.rlim_max);
    setrlimit(RLIMIT_NOFILE, &limit);
}

std::string GetLibraryPath() {
    static const char anchor = 0;
    Dl_info info;
    return dladdr(&anchor, &info) && info.dli_fname ? info.dli_fname : "";
}

std::string FormatSystemError() {
    char buffer[256];
    return strerror_r(errno, buffer, sizeof buffer);
}

void FillRandom(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = Uninterrupted([&] { return getrandom(bytes.data(), bytes.size(), 0); });
        VNX_CHECK_AS(Common::IOException, count > 0, "No random numbers: " + FormatSystemError());
        bytes = bytes.subspan(count);
    }
}

std::string NewUuid() {
    uint8_t bytes[16];
    FillRandom(bytes);
    bytes[6] = 0x40 | (bytes[6] & 0x0F);  // version 4: random
    bytes[8] = 0x80 | (bytes[8] & 0x3F);

    std::string text = Ascii::ToLowerCase(Common::ToHex(bytes));
    for (const size_t place : {8, 13, 18, 23})
        text.insert(place, "-");
    return text;
}

}  // namespace vnx::Platform
