#include "Platform/Sandbox.h"

#include <fcntl.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/landlock.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <future>

#include "Platform/File.h"

namespace vnx::Platform {
namespace {

constexpr uint64_t e_read = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
constexpr uint64_t e_use_sockets = LANDLOCK_ACCESS_FS_MAKE_SOCK | LANDLOCK_ACCESS_FS_REMOVE_FILE;
constexpr uint64_t e_file_rights =
    LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_WRITE_FILE;

/// With fields that older headers lack. Kernels that don't know them want them to be 0.
struct LandlockRules {
    uint64_t file_rights = 0, network_rights = 0, scope = 0;
};

/// All that the kernel knows and we use. No rights: it has no Landlock.
LandlockRules GetKnownRules() {
    constexpr uint64_t e_signals = 2;  // only to processes in the sandbox
    const long version = syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    if (version < 1)
        return {};
    return {.file_rights = version == 1 ? LANDLOCK_ACCESS_FS_REFER - 1 : LANDLOCK_ACCESS_FS_REFER * 2 - 1,
            .scope = version < 6 ? 0 : e_signals};
}

bool Allow(const File& rules, const std::vector<std::string>& paths, uint64_t rights) {
    for (const std::string& path : paths) {
        const File place(open(path.c_str(), O_PATH | O_CLOEXEC), path);
        struct stat status;
        if (place.GetDescriptor() < 0 || fstat(place.GetDescriptor(), &status) != 0)
            continue;
        const landlock_path_beneath_attr rule{S_ISDIR(status.st_mode) ? rights : rights & e_file_rights,
                                              place.GetDescriptor()};
        if (syscall(SYS_landlock_add_rule, rules.GetDescriptor(), LANDLOCK_RULE_PATH_BENEATH, &rule, 0) != 0)
            return false;
    }
    return true;
}

bool CloseFolders(const Sandbox& sandbox) {
    const LandlockRules all = GetKnownRules();
    if (all.file_rights == 0)
        return false;
    const File rules(syscall(SYS_landlock_create_ruleset, &all, sizeof all, 0), "");
    return rules.GetDescriptor() >= 0 && Allow(rules, sandbox.readable, e_read) &&
           Allow(rules, sandbox.writable, all.file_rights) && Allow(rules, sandbox.for_sockets, e_use_sockets) &&
           syscall(SYS_landlock_restrict_self, rules.GetDescriptor(), 0) == 0;
}

/// Leaves the sockets that processes of one machine talk through, but lets nobody change who may use them: LibreOffice
/// opens its own to everybody where it can't find out its user's name.
bool CloseNetwork(bool may_connect) {
    constexpr uint32_t e_first_x32_call = 0x40000000;
    // Jumps count the instructions that they pass over, when the comparison holds and when it doesn't.
    sock_filter code[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, arch)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AUDIT_ARCH_X86_64, 0, 13),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, e_first_x32_call, 11, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_io_uring_setup, 10, 0),  // opens sockets, too
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_shmat, 9, 0),            // the memory of other programs
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, may_connect ? e_first_x32_call : SYS_connect, 8, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_chmod, 6, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fchmod, 5, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fchmodat, 4, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_socket, 0, 2),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AF_UNIX, 0, 2),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | 0),  // as if it had worked
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EACCES),
    };
    const sock_fprog program{std::size(code), code};
    return prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

}  // namespace

bool EnterSandbox(const Sandbox& sandbox) {
    const bool is_modest = prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0;  // without this, both take special rights
    const bool has_no_network = CloseNetwork(!sandbox.for_sockets.empty());
    return CloseFolders(sandbox) && is_modest && has_no_network;
}

bool HasSandbox() {
    static const bool has = std::async(std::launch::async, [] { return EnterSandbox({}); }).get();
    return has;
}

}  // namespace vnx::Platform
