/*
 * Plays both ends of a download: `Source` answers requests with parts of a file, and `Host`
 * records what the viewer link reports. Answers go through a worker thread, so a test waits with
 * `Hears` before it looks at the outcome. Each class guards its changing state with its own mutex.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "Common/WorkerThread.h"
#include "PDF/Download/LinearDownloader.h"
#include "Support/Bytes.h"

namespace vnx::Test {

using namespace PDF::Download;

/// Answers every request from a file, but holds back the block of one byte until it is told otherwise.
class Source {
public:
    // The default byte lies beyond the end of any file, so no request is held.
    explicit Source(std::string file, uint64_t held_byte = UINT64_MAX)
        : m_file(std::move(file)), m_held_block(held_byte / Downloader::e_block_size) {}

    size_t GetSize() const { return m_file.size(); }

    DownloadRequestProc GetProc() {
        return [this](const std::shared_ptr<DownloadConnection>& connection, uint64_t offset, uint64_t length) {
            const std::lock_guard lock(m_mutex);
            m_connection = connection;
            // The answer keeps the connection alive until it has run. It is posted or stored, not
            // called here, where `m_mutex` is locked.
            const auto answer = [this, connection, offset, length] {
                connection->Deliver(offset, AsBytes(std::string_view(m_file).substr(offset, length)));
            };
            if (offset / Downloader::e_block_size != m_held_block)
                return m_thread.Post(answer);
            // There is room for one answer: a further request for the held block replaces it.
            m_held = answer;
        };
    }
    void Release() {
        const std::lock_guard lock(m_mutex);
        // Later requests for the block now pass at once. One that already waits is posted, and the
        // exchange empties `m_held` so that it isn't sent twice.
        m_held_block = UINT64_MAX;
        if (m_held)
            m_thread.Post(std::exchange(m_held, nullptr));
    }
    // Needs an earlier request, which is where the connection comes from. A held answer is
    // dropped.
    void Fail(const std::string& message) {
        const std::lock_guard lock(m_mutex);
        m_held = nullptr;
        m_thread.Post([connection = m_connection, message] { connection->Fail(message); });
    }

private:
    const std::string m_file;
    mutable std::mutex m_mutex;
    uint64_t m_held_block;
    std::shared_ptr<DownloadConnection> m_connection;
    std::function<void()> m_held;
    // Declared last, so it is destroyed before the members that its tasks use.
    Common::WorkerThread m_thread;
};

/// Takes the reports of a download, such as "page 3".
class Host {
public:
    Host() { link->SetReportProc(&Host::Take, this); }
    // The link is shared and may outlive this object, whose address it was given.
    ~Host() { link->Close(); }

    std::vector<std::string> GetReports() const {
        const std::lock_guard lock(m_mutex);
        return m_reports;
    }
    testing::AssertionResult Hears(const std::string& report) {
        std::unique_lock lock(m_mutex);
        // Looks through all reports so far, so one that came before the call counts too. Waiting
        // unlocks the mutex, which lets `Take` add more.
        const bool is_here = m_changed.wait_for(lock, std::chrono::seconds(20),
                                                [&] { return std::ranges::count(m_reports, report) > 0; });
        return is_here ? testing::AssertionSuccess() : testing::AssertionFailure() << "no report of " << report;
    }

    const std::shared_ptr<ViewerLink> link = std::make_shared<ViewerLink>();

private:
    static void Take(DownloadedType type, SDF::SDFDoc*, int page_num, int, const char* message, void* data) {
        constexpr const char* names[] = {"page ", "thumb ", "dests", "outline", "finished", "failed: ", "opened"};
        Host& host = *static_cast<Host*>(data);
        const std::lock_guard lock(host.m_mutex);
        // The type is the index into `names`, so their order must match the enum. A page number
        // above 0 wins over a message.
        host.m_reports.push_back(names[type] + (page_num > 0 ? std::to_string(page_num) : message ? message : ""));
        host.m_changed.notify_all();
    }

    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<std::string> m_reports;
};

}  // namespace vnx::Test
