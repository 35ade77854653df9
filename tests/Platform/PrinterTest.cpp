#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "Platform/Printer.h"

namespace vnx::Platform {
namespace {

/// As one that hangs, or lies behind a firewall: then its queue is full, and nobody even gets a connection.
class SilentServer {
public:
    explicit SilentServer(bool is_out_of_reach) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* const generic = reinterpret_cast<sockaddr*>(&address);
        bind(m_sockets[0], generic, size);
        listen(m_sockets[0], is_out_of_reach ? 0 : 9);
        getsockname(m_sockets[0], generic, &size);
        for (size_t i = 1; i < m_sockets.size(); ++i)
            connect(m_sockets[i], generic, size);
        m_address = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    }
    ~SilentServer() {
        for (const int socket : m_sockets)
            close(socket);
    }
    const std::string& GetAddress() const { return m_address; }

private:
    static int Open() { return socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0); }

    const std::array<int, 4> m_sockets{Open(), Open(), Open(), Open()};
    std::string m_address;
};

TEST(Printer, NobodyWaitsForMinutesWhereThePrintServerIsSilent) {
    for (const bool is_out_of_reach : {true, false}) {
        const SilentServer server(is_out_of_reach);
        setenv("CUPS_SERVER", server.GetAddress().c_str(), 1);
        const auto start = std::chrono::steady_clock::now();
        std::thread list([] { EXPECT_TRUE(ListPrinters().empty()); });
        std::thread find([] { EXPECT_FALSE(HasPrinter("Office")); });
        list.join();
        find.join();
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(25)) << is_out_of_reach;
    }
}

}  // namespace
}  // namespace vnx::Platform
