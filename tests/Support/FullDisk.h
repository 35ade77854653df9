#pragma once

#include <sys/resource.h>

#include <csignal>

namespace vnx::Test {

/// While it lives, writing to any file beyond its first `size` bytes fails.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) : mp_old_handler(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &m_old_limit);
        const rlimit limit{size, m_old_limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_old_limit);
        std::signal(SIGXFSZ, mp_old_handler);
    }

private:
    void (*mp_old_handler)(int);
    rlimit m_old_limit;
};

}  // namespace vnx::Test
