#include "Support/WebServer.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "Common/Ascii.h"

namespace vnx::Test {
namespace {

bool Send(int connection, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        bytes.remove_prefix(count);
    }
    return true;
}

WebServer::Request Parse(const std::string& text) {
    WebServer::Request request;
    std::istringstream lines(text);
    lines >> request.method >> request.path;
    std::string line;
    std::getline(lines, line);
    while (std::getline(lines, line) && line != "\r") {
        const size_t colon = line.find(':');
        if (colon != std::string::npos)
            request.headers[Ascii::ToLowerCase(line.substr(0, colon))] =
                line.substr(colon + 2, line.size() - colon - 3);
    }
    return request;
}

}  // namespace

WebServer::Answer AnswerFromFile(const WebServer::Request& request, const std::string& file) {
    const auto range = request.headers.find("range");
    size_t first = 0, last = 0;
    if (range == request.headers.end() || sscanf(range->second.c_str(), "bytes=%zu-%zu", &first, &last) != 2)
        return {.body = file};
    return {.status = "206 Partial Content", .body = file.substr(first, last + 1 - first)};
}

WebServer::WebServer(std::string file)
    : WebServer([file = std::move(file)](const Request& request) { return AnswerFromFile(request, file); }) {}

WebServer::WebServer(Handler handler) : m_handler(std::move(handler)), m_socket(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    if (bind(m_socket, generic, size) != 0 || listen(m_socket, 16) != 0 || getsockname(m_socket, generic, &size) != 0)
        throw std::runtime_error("No port is free.");
    m_port = ntohs(address.sin_port);
    m_acceptor = std::thread([this] { Accept(); });
}

WebServer::~WebServer() {
    {
        const std::lock_guard lock(m_mutex);
        m_is_stopped = true;
        shutdown(m_socket, SHUT_RDWR);
        for (const int connection : m_connections)
            shutdown(connection, SHUT_RDWR);
    }
    m_acceptor.join();
    for (std::thread& thread : m_threads)
        thread.join();
    close(m_socket);
}

std::string WebServer::GetURL(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(m_port) + path;
}

std::vector<std::string> WebServer::GetRequests() const {
    const std::lock_guard lock(m_mutex);
    return m_requests;
}

void WebServer::Accept() {
    while (true) {
        const int connection = accept(m_socket, nullptr, nullptr);
        const std::lock_guard lock(m_mutex);
        if (connection < 0 || m_is_stopped) {
            if (connection >= 0)
                close(connection);
            return;
        }
        m_connections.insert(connection);
        m_threads.emplace_back([this, connection] { Serve(connection); });
    }
}

void WebServer::Serve(int connection) {
    std::string received;
    while (ServeOne(connection, received)) {
    }
    const std::lock_guard lock(m_mutex);
    m_connections.erase(connection);
    close(connection);
}

bool WebServer::ServeOne(int connection, std::string& received) {
    size_t end;
    while ((end = received.find("\r\n\r\n")) == std::string::npos) {
        char buffer[4096];
        const ssize_t count = recv(connection, buffer, sizeof buffer, 0);
        if (count <= 0)
            return false;
        received.append(buffer, count);
    }
    const Request request = Parse(received.substr(0, end + 4));
    received.erase(0, end + 4);
    {
        const std::lock_guard lock(m_mutex);
        const auto range = request.headers.find("range");
        m_requests.push_back(request.method + (range != request.headers.end() ? ' ' + range->second : ""));
    }

    const Answer answer = m_handler(request);
    std::string head =
        "HTTP/1.1 " + answer.status + "\r\nContent-Length: " + std::to_string(answer.body.size()) + "\r\n";
    for (const std::string& header : answer.headers)
        head += header + "\r\n";
    if (!Send(connection, head + "\r\n") || answer.is_cut_off) {
        Send(connection, std::string_view(answer.body).substr(0, answer.body.size() / 2));
        return false;
    }
    return request.method == "HEAD" || Send(connection, answer.body);
}

}  // namespace vnx::Test
