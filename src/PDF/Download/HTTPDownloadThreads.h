#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "Platform/HTTPClient.h"

namespace vnx::PDF::Download {

class DownloadConnection;

/// Throws unless the status is 200 or 206.
void CheckHTTPResponseData(const Platform::HTTPResponse& response);

/// Five threads that fetch ranges of one file, each over a connection that stays open. They do nothing else, since
/// whoever waits for the next block may hold what others wait for.
class HTTPDownloadThreads {
public:
    HTTPDownloadThreads(std::string url, Platform::HTTPHeaders headers)
        : m_url(std::move(url)), m_headers(std::move(headers)) {}
    /// What is under way ends at once, without an answer.
    ~HTTPDownloadThreads();

    void Request(std::shared_ptr<DownloadConnection> connection, uint64_t offset, uint64_t length);

private:
    struct Range {
        std::shared_ptr<DownloadConnection> connection;
        uint64_t offset, length;
    };
    struct Worker {
        Platform::HTTPClient client;
        std::thread thread;
    };

    void Run(Platform::HTTPClient& client);
    void Fetch(Platform::HTTPClient& client, const Range& range) const;

    const std::string m_url;
    const Platform::HTTPHeaders m_headers;

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Range> m_ranges;
    size_t m_idle_count = 0;
    bool m_is_stopped = false;
    std::vector<std::unique_ptr<Worker>> m_workers;
};

}  // namespace vnx::PDF::Download
