#include "Common/WorkerThread.h"

namespace vnx::Common {

std::optional<std::string> RunContained(const std::function<void()>& work) {
    try {
        work();
        return std::nullopt;
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "Unknown error";
    }
}

void WorkerThread::Post(Job job) {
    const std::lock_guard lock(m_mutex);
    if (m_is_stopped)
        return;
    if (!m_thread.joinable())
        m_thread = std::thread([this] { Run(); });
    m_jobs.push_back(std::move(job));
    m_changed.notify_all();
}

bool WorkerThread::IsIdle() const {
    const std::lock_guard lock(m_mutex);
    return m_jobs.empty() && !m_is_busy;
}

void WorkerThread::Wait() {
    std::unique_lock lock(m_mutex);
    if (m_thread.get_id() != std::this_thread::get_id())
        m_changed.wait(lock, [this] { return m_jobs.empty() && !m_is_busy; });
}

void WorkerThread::Stop() {
    std::unique_lock lock(m_mutex);
    m_is_stopped = true;
    std::deque<Job> dropped = std::exchange(m_jobs, {});
    m_changed.notify_all();
    lock.unlock();
    dropped.clear();
    if (m_thread.joinable())
        m_thread.join();
}

void WorkerThread::Run() {
    std::unique_lock lock(m_mutex);
    while (true) {
        m_changed.wait(lock, [this] { return m_is_stopped || !m_jobs.empty(); });
        if (m_is_stopped)
            return;
        Job job = std::move(m_jobs.front());
        m_jobs.pop_front();
        m_is_busy = true;
        lock.unlock();
        RunContained(job);
        job = nullptr;  // what it held is gone before anybody hears that it is done
        lock.lock();
        m_is_busy = false;
        m_changed.notify_all();
    }
}

}  // namespace vnx::Common
