#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

namespace vnx::Test {

/// While it lives, the folder takes no new file. Nothing stops the superuser, who therefore acts as nobody meanwhile.
class ReadOnlyFolder {
public:
    explicit ReadOnlyFolder(const std::string& path) : m_path(path) {
        constexpr uid_t e_nobody = 65534;
        m_is_in_force = chmod(path.c_str(), 0555) == 0 && (m_user != 0 || seteuid(e_nobody) == 0) &&
                        faccessat(AT_FDCWD, path.c_str(), X_OK, AT_EACCESS) == 0;
    }
    ~ReadOnlyFolder() { EXPECT_TRUE(seteuid(m_user) == 0 && chmod(m_path.c_str(), 0700) == 0); }

    bool IsInForce() const { return m_is_in_force; }

private:
    const std::string m_path;
    const uid_t m_user = geteuid();
    bool m_is_in_force;
};

}  // namespace vnx::Test
