#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "Common/Exception.h"
#include "Platform/Program.h"
#include "Support/Files.h"
#include "Support/WaitUntil.h"

namespace vnx::Platform {
namespace {

using namespace std::chrono_literals;
using Test::TempFolder;
using Test::WaitUntil;

ProgramResult RunScript(const std::string& script, std::chrono::milliseconds time_limit = 30s) {
    return RunProgram({
        .command = {"sh", "-c", script},
          .time_limit = time_limit
    });
}

TEST(Program, GivesBackStatusAndOutput) {
    const ProgramResult result = RunProgram({
        .command = {"sh",                                                   "-c", "echo \"$1 $NAME $(pwd)\"; cat; echo bad >&2; exit 3", "sh", "a b;c"},
        .environment = {"NAME=value"},
        .folder = "/usr"
    });
    EXPECT_EQ(result.status, 3);
    EXPECT_FALSE(result.was_stopped);
    EXPECT_EQ(result.output, "a b;c value /usr\n");
    EXPECT_EQ(result.errors, "bad\n");
    EXPECT_EQ(RunScript("kill -TERM $$").status, 128 + SIGTERM);
    EXPECT_EQ(RunScript("head -c 1000000 /dev/zero").output.size(), 1'000'000);
    EXPECT_THROW(RunProgram({.command = {"/no/such/program"}}), Common::IOException);
}

/// One that has ended but was not collected yet doesn't run.
bool IsRunning(const std::string& process) {
    return RunScript("grep -q ') [^Z]' /proc/" + process + "/stat").status == 0;
}

TEST(Program, EndsWithItsWholeGroupAtTheTimeLimit) {
    const ProgramResult result = RunScript("sleep 100 & printf $!; wait", 200ms);
    EXPECT_TRUE(result.was_stopped);
    EXPECT_EQ(result.status, 128 + SIGKILL);
    EXPECT_TRUE(WaitUntil([&] { return !IsRunning(result.output); }));
}

TEST(Program, GetsNoMoreMemoryThanItMay) {
    const auto keep = [](const char* size) {
        return RunProgram({
                              .command = {"sh", "-c",
                                          "while [ \"$(ulimit -d)\" = unlimited ]; do sleep 0.01; done; "
                                          "head -c $1 /dev/zero | tail -c $1 | wc -c", "sh", size},
                              .memory_limit = 100 << 20
        })
            .output;
    };
    EXPECT_EQ(keep("10000000"), "10000000\n");
    EXPECT_EQ(keep("300000000"), "0\n");
}

TEST(Program, EndsWhenItsHostIsKilled) {
    const TempFolder folder;
    const std::string note = folder / "process";
    const pid_t host = fork();
    if (host == 0) {
        RunScript("sleep 100 & echo $! >" + note + "; wait");
        _exit(0);
    }
    std::string process;
    EXPECT_TRUE(WaitUntil([&] { return std::getline(std::ifstream(note), process) && !process.empty(); }));
    EXPECT_TRUE(IsRunning(process));
    kill(host, SIGKILL);
    waitpid(host, nullptr, 0);
    EXPECT_TRUE(WaitUntil([&] { return !IsRunning(process); }));
}

TEST(Program, WaitsForNobodyElse) {
    const auto start = std::chrono::steady_clock::now();
    const ProgramResult result = RunScript("sleep 100 & echo $!");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 20s);
    kill(std::stoi(result.output), SIGKILL);
}

TEST(Program, TellsWhatItSaysWhileItRuns) {
    const TempFolder folder;
    std::string heard;
    Program program;
    program.command = {"sh", "-c", "echo one; echo two >&2; until [ -e answer ]; do sleep 0.01; done; echo three"};
    program.folder = folder.GetPath();
    program.time_limit = 30s;
    program.listener = [&](std::string_view text) {
        heard += text;
        if (heard == "one\ntwo\n")
            folder.Write("answer", "");
    };
    const ProgramResult result = RunProgram(program);
    EXPECT_FALSE(result.was_stopped);
    EXPECT_EQ(heard, "one\ntwo\nthree\n");
    EXPECT_EQ(result.output + result.errors, "");
}

TEST(Program, NeedsNoStatusFromAHostThatIgnoresItsChildren) {
    const auto old = signal(SIGCHLD, SIG_IGN);
    const ProgramResult result = RunScript("echo done; exit 3");
    signal(SIGCHLD, old);
    EXPECT_EQ(result.output, "done\n");
    EXPECT_EQ(result.status, std::nullopt);
}

TEST(Program, InheritsThreeFilesOnly) {
    const int file = fcntl(STDERR_FILENO, F_DUPFD, 50);  // stays open when another program starts
    EXPECT_NE(RunScript("test -e /proc/$$/fd/" + std::to_string(file)).status, 0);
    close(file);
}

}  // namespace
}  // namespace vnx::Platform
