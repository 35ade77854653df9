#pragma once

#include <sys/resource.h>

namespace vnx::Test {

/// While it lives, the process can't open any file, or any with a descriptor from `limit` on.
class NoDescriptors {
public:
    explicit NoDescriptors(rlim_t limit = 0) {
        getrlimit(RLIMIT_NOFILE, &m_old_limit);
        const rlimit new_limit{limit, m_old_limit.rlim_max};
        setrlimit(RLIMIT_NOFILE, &new_limit);
    }
    ~NoDescriptors() { setrlimit(RLIMIT_NOFILE, &m_old_limit); }

private:
    rlimit m_old_limit;
};

}  // namespace vnx::Test
