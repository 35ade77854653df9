#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

namespace vnx::PDF {

class PDFViewImpl;

/// A thread that has the engine publish what it has drawn so far, each time that it is woken.
class ProgressWorker {
public:
    explicit ProgressWorker(PDFViewImpl& engine) : m_engine(engine), m_thread([this] { Run(); }) {}
    ~ProgressWorker();
    void Wake();

private:
    void Run();

    PDFViewImpl& m_engine;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_is_awake = false, m_has_ended = false;
    std::thread m_thread;
};

}  // namespace vnx::PDF
