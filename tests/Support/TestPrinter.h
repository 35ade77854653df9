#pragma once

#include <sys/types.h>

#include <string>

#include "Support/Files.h"

namespace vnx::Test {

/// A printer on this machine, for as long as it lives. It prints on both sides, and gives what it gets to us. 999
/// copies keep it busy.
class TestPrinter {
public:
    /// `formats`: MIME types with commas between them. In their place, a PPD file can describe the printer.
    explicit TestPrinter(const std::string& formats, const std::string& description = {});
    ~TestPrinter();

    /// False where the machine lacks what such a printer takes.
    bool IsRunning() const { return m_is_running; }
    std::string GetAddress() const;

    struct Job {
        std::string path;     ///< Of the document.
        std::string options;  ///< A line each, such as "IPP_COPIES=3".
    };
    /// The last job, once it is complete. Both are empty when none comes within some seconds.
    Job WaitForJob() const;

private:
    TempFolder m_folder;
    int m_port = 0;
    pid_t m_group = 0;
    bool m_is_running = false;
};

}  // namespace vnx::Test
