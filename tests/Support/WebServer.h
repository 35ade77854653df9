#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

namespace vnx::Test {

/// A web server on this machine, for as long as it lives.
class WebServer {
public:
    struct Request {
        std::string method, path;
        std::map<std::string, std::string> headers;  ///< The names are in lower case.
    };
    struct Answer {
        std::string status = "200 OK";
        std::string body;
        std::vector<std::string> headers = {};
        bool is_cut_off = false;  ///< Half of the body comes, then the connection ends.
    };
    /// Called on many threads. It may take its time.
    using Handler = std::function<Answer(const Request&)>;

    explicit WebServer(Handler handler);
    /// Serves one file, with byte ranges.
    explicit WebServer(std::string file);
    ~WebServer();

    std::string GetURL(const std::string& path = "/file") const;
    /// "GET bytes=0-4" and so on, as they came.
    std::vector<std::string> GetRequests() const;

private:
    void Accept();
    void Serve(int connection);
    bool ServeOne(int connection, std::string& received);

    const Handler m_handler;
    int m_socket;
    int m_port;
    mutable std::mutex m_mutex;
    std::vector<std::string> m_requests;
    std::set<int> m_connections;
    std::vector<std::thread> m_threads;
    std::thread m_acceptor;
    bool m_is_stopped = false;
};

/// What a server answers that has this file.
WebServer::Answer AnswerFromFile(const WebServer::Request& request, const std::string& file);

}  // namespace vnx::Test
