#include "Platform/Isolation.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Platform/File.h"
#include "Platform/Process.h"
#include "Platform/SystemCall.h"

namespace vnx::Platform {
namespace {

/// The first byte of the report; it is written last. The exit status won't do, as the host may collect it first.
enum Outcome : uint8_t { e_died, e_returned, e_threw };

void Report(File& report, Outcome outcome, Common::ByteSpan bytes) {
    const uint8_t mark = outcome;
    report.WriteAt(1, bytes);
    report.WriteAt(0, {&mark, 1});
}

/// Without the host's crash handlers, and without a core file.
void PrepareToDieQuietly(int cpu_seconds) {
    for (const int crash : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL})
        signal(crash, SIG_DFL);
    prctl(PR_SET_DUMPABLE, 0);
    const rlimit time_limit{static_cast<rlim_t>(cpu_seconds), static_cast<rlim_t>(cpu_seconds)};
    setrlimit(RLIMIT_CPU, &time_limit);
}

void WorkAndReport(const std::function<std::vector<uint8_t>()>& work, File& report) noexcept {
    try {
        Report(report, e_returned, work());
    } catch (const std::exception& error) {
        report.Truncate(0);
        Report(report, e_threw, Common::AsBytes(error.what()));
    }
}

}  // namespace

std::optional<std::vector<uint8_t>> RunIsolated(const std::function<std::vector<uint8_t>()>& work, int cpu_seconds) {
    File report(memfd_create("report", MFD_CLOEXEC), "");
    const pid_t child = report.GetDescriptor() < 0 ? -1 : fork();
    VNX_CHECK_AS(Common::IOException, child >= 0, "Unable to start a process: " + FormatSystemError());
    if (child == 0) {
        PrepareToDieQuietly(cpu_seconds);
        if (report.GetDescriptor() != STDERR_FILENO)
            close(STDERR_FILENO);
        WorkAndReport(work, report);
        _exit(0);
    }
    Uninterrupted([&] { return waitpid(child, nullptr, 0); });

    uint8_t outcome = e_died;
    report.ReadAt(0, {&outcome, 1});
    if (outcome == e_died)
        return std::nullopt;
    std::vector<uint8_t> bytes(report.GetSize() - 1);
    report.ReadAt(1, bytes);
    VNX_CHECK(outcome == e_returned, Common::AsText(bytes));
    return bytes;
}

}  // namespace vnx::Platform
