#include "Platform/Program.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <future>
#include <thread>

#include "Common/Exception.h"
#include "Common/ScopeExit.h"
#include "Platform/File.h"
#include "Platform/SystemCall.h"

namespace vnx::Platform {
namespace {

/// A file without a name. Unlike a pipe it is never full, and nobody waits for whoever else may still hold it.
int CreateOutput() {
    const int descriptor = memfd_create("output", MFD_CLOEXEC);
    VNX_CHECK_AS(Common::IOException, descriptor >= 0, "Unable to start a program: " + FormatSystemError());
    return descriptor;
}

std::string ReadOutput(const File& output, size_t start = 0) {
    std::string text(output.GetSize() - start, '\0');
    text.resize(output.ReadAt(start, {reinterpret_cast<uint8_t*>(text.data()), text.size()}));
    return text;
}

/// Our environment with some variables changed.
std::vector<std::string> MakeEnvironment(const std::vector<std::string>& changes) {
    const auto get_name = [](std::string_view variable) { return variable.substr(0, variable.find('=')); };
    std::vector<std::string> all = changes;
    for (char** variable = environ; variable && *variable; ++variable)
        if (std::ranges::count(changes, get_name(*variable), get_name) == 0)
            all.push_back(*variable);
    return all;
}

std::vector<char*> ToPointers(const std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (const std::string& text : texts)
        pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

/// What a program has for its first three files. It gets no other one of ours.
struct Streams {
    const File &input, &output, &errors;
};

/// Never more than it has already.
void LimitMemory(pid_t process, uint64_t limit) {
    rlimit data;
    if (prlimit(process, RLIMIT_DATA, nullptr, &data) == 0) {
        data = {std::min(data.rlim_cur, limit), std::min(data.rlim_max, limit)};
        prlimit(process, RLIMIT_DATA, &data, nullptr);
    }
}

/// In that process group, or in one of its own when `group` is 0.
pid_t Start(const Program& program, const Streams& streams, pid_t group) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    const Common::ScopeExit destroy_files([&] { posix_spawn_file_actions_destroy(&files); });
    // By way of free numbers: where the host has closed its own three, our files have theirs.
    const int sources[] = {streams.input.GetDescriptor(), streams.output.GetDescriptor(),
                           streams.errors.GetDescriptor()};
    const int free_number = std::max(std::ranges::max(sources), STDERR_FILENO) + 1;
    for (int number = 0; number < 3; ++number)
        posix_spawn_file_actions_adddup2(&files, sources[number], free_number + number);
    for (int number = 0; number < 3; ++number)
        posix_spawn_file_actions_adddup2(&files, free_number + number, number);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    if (!program.folder.empty())
        posix_spawn_file_actions_addchdir_np(&files, program.folder.c_str());

    // No signals that the host has blocked or ignores.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    const Common::ScopeExit destroy_attributes([&] { posix_spawnattr_destroy(&attributes); });
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setpgroup(&attributes, group);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    const std::vector<std::string> environment = MakeEnvironment(program.environment);
    pid_t process = 0;
    errno = posix_spawnp(&process, program.command.at(0).c_str(), &files, &attributes,
                         ToPointers(program.command).data(), ToPointers(environment).data());
    VNX_CHECK_AS(Common::IOException, errno == 0, "Unable to start " + program.command[0] + ": " + FormatSystemError());
    LimitMemory(process, program.memory_limit);
    return process;
}

/// A sandbox holds the thread that enters it, and what that starts.
pid_t StartInSandbox(const Program& program, const Streams& streams, pid_t group) {
    const auto start = [&] {
        VNX_CHECK(EnterSandbox(*program.sandbox) || !HasSandbox(),
                  "Unable to make a sandbox for " + program.command[0] + ": " + FormatSystemError());
        return Start(program, streams, group);
    };
    return std::async(std::launch::async, start).get();
}

/// A process group that ends with us, even when we are killed: its first process waits for the end of a pipe that only
/// we hold.
class ProcessGroup {
public:
    ProcessGroup() {
        int ends[2];
        VNX_CHECK_AS(Common::IOException, pipe2(ends, O_CLOEXEC) == 0,
                     "Unable to start a program: " + FormatSystemError());
        const File input(ends[0], "");
        m_pipe.emplace(ends[1], "");
        m_leader = Start(
            {
                .command = {"/bin/sh", "-c", "read line; kill -KILL 0"}
        },
            {input, input, input}, 0);
    }
    ~ProcessGroup() {
        kill(m_leader, SIGKILL);
        Uninterrupted([&] { return waitpid(m_leader, nullptr, 0); });
    }
    ProcessGroup(const ProcessGroup&) = delete;
    ProcessGroup& operator=(const ProcessGroup&) = delete;

    pid_t GetId() const { return m_leader; }

private:
    std::optional<File> m_pipe;
    pid_t m_leader;
};

}  // namespace

ProgramResult RunProgram(const Program& program) {
    const auto deadline = std::chrono::steady_clock::now() + program.time_limit;
    const auto input = File::Open("/dev/null", File::e_read);
    VNX_CHECK_AS(Common::IOException, input, "Unable to start a program: " + FormatSystemError());
    const File output(CreateOutput(), ""), errors(CreateOutput(), "");
    const Streams streams{*input, output, program.listener ? output : errors};
    const ProcessGroup group;
    const pid_t process = (program.sandbox ? StartInSandbox : Start)(program, streams, group.GetId());

    size_t heard = 0;
    const auto listen = [&] {
        const std::string text = program.listener ? ReadOutput(output, heard) : "";
        if (!text.empty())
            program.listener(text);
        heard += text.size();
    };
    ProgramResult result;
    int status = 0;
    pid_t ended = 0;
    while ((ended = Uninterrupted([&] { return waitpid(process, &status, WNOHANG); })) == 0) {
        if (!result.was_stopped && std::chrono::steady_clock::now() >= deadline) {
            kill(-group.GetId(), SIGKILL);
            result.was_stopped = true;
        }
        listen();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    listen();
    if (ended == process)
        result.status = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    result.output = ReadOutput(output, heard);
    result.errors = ReadOutput(errors);
    return result;
}

}  // namespace vnx::Platform
