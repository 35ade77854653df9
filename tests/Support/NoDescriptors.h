#pragma once

#include <sys/resource.h>

namespace vnx::Test {

/// While it lives, the process can't open any file.
class NoDescriptors {
public:
    NoDescriptors() {
        getrlimit(RLIMIT_NOFILE, &m_old_limit);
        const rlimit none{0, m_old_limit.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoDescriptors() { setrlimit(RLIMIT_NOFILE, &m_old_limit); }

private:
    rlimit m_old_limit;
};

}  // namespace vnx::Test
