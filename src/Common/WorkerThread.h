#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <utility>

#include "Common/Export.h"

namespace vnx::Common {

/// Runs work that nobody could catch an exception of, and returns the message of whatever it threw.
VNX_API std::optional<std::string> RunContained(const std::function<void()>& work);

/// A thread that does one job after the other. It starts with the first, and outlives whatever a job throws.
class VNX_API WorkerThread {
public:
    using Job = std::function<void()>;

    WorkerThread() = default;
    WorkerThread(const WorkerThread&) = delete;
    ~WorkerThread() { Stop(); }

    /// Throws std::system_error where the system gives no thread. After `Stop` it drops the job.
    void Post(Job job);
    bool IsIdle() const;
    /// Until no job is left. A job that calls this doesn't wait.
    void Wait();
    /// Drops the jobs that have not begun, and waits for the one at hand.
    void Stop();

private:
    void Run();

    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Job> m_jobs;
    bool m_is_busy = false;
    bool m_is_stopped = false;
    std::thread m_thread;
};

}  // namespace vnx::Common
