#include "Platform/Program.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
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

std::string ReadOutput(const File& output) {
    std::string text(output.GetSize(), '\0');
    text.resize(output.ReadAt(0, {reinterpret_cast<uint8_t*>(text.data()), text.size()}));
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

pid_t Start(const Program& program, const File& output, const File& errors) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    const Common::ScopeExit destroy_files([&] { posix_spawn_file_actions_destroy(&files); });
    // By way of a free number: where the host has closed its own three, our files have theirs.
    const int copy = std::max({output.GetDescriptor(), errors.GetDescriptor(), STDERR_FILENO}) + 1;
    posix_spawn_file_actions_adddup2(&files, output.GetDescriptor(), copy);
    posix_spawn_file_actions_adddup2(&files, errors.GetDescriptor(), STDERR_FILENO);
    posix_spawn_file_actions_adddup2(&files, copy, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    if (!program.folder.empty())
        posix_spawn_file_actions_addchdir_np(&files, program.folder.c_str());

    // A process group of its own, and no signals that the host has blocked or ignores.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    const Common::ScopeExit destroy_attributes([&] { posix_spawnattr_destroy(&attributes); });
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    const std::vector<std::string> environment = MakeEnvironment(program.environment);
    pid_t process = 0;
    errno = posix_spawnp(&process, program.command.at(0).c_str(), &files, &attributes,
                         ToPointers(program.command).data(), ToPointers(environment).data());
    VNX_CHECK_AS(Common::IOException, errno == 0, "Unable to start " + program.command[0] + ": " + FormatSystemError());
    return process;
}

}  // namespace

ProgramResult RunProgram(const Program& program) {
    const auto deadline = std::chrono::steady_clock::now() + program.time_limit;
    const File output(CreateOutput(), ""), errors(CreateOutput(), "");
    const pid_t process = Start(program, output, errors);

    ProgramResult result;
    int status = 0;
    pid_t ended = 0;
    while ((ended = Uninterrupted([&] { return waitpid(process, &status, WNOHANG); })) == 0) {
        if (!result.was_stopped && std::chrono::steady_clock::now() >= deadline) {
            kill(-process, SIGKILL);
            result.was_stopped = true;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    VNX_CHECK_AS(Common::IOException, ended == process,
                 "The host has collected the exit status of " + program.command[0]);

    result.status = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    result.output = ReadOutput(output);
    result.errors = ReadOutput(errors);
    return result;
}

}  // namespace vnx::Platform
