#include "sample/servers/Common/Frame.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <stdexcept>
#include <system_error>

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kTick = std::chrono::milliseconds(30);
volatile std::sig_atomic_t s_mayEnd = 0;   // 1 after a SIGHUP
volatile std::sig_atomic_t s_mustEnd = 0;  // 1 after a SIGTERM, for example when the computer shuts down

[[noreturn]] void ThrowSystemError(const std::string& what) {
    throw std::system_error(errno, std::generic_category(), what);
}

// Owns a socket, and closes it.
class Socket {
public:
    explicit Socket(int descriptor) : m_descriptor(descriptor) {}
    Socket(const Socket&) = delete;
    ~Socket() { close(m_descriptor); }
    operator int() const { return m_descriptor; }

    sockaddr_in LocalAddress() const {
        sockaddr_in address = {};
        socklen_t size = sizeof address;
        getsockname(m_descriptor, reinterpret_cast<sockaddr*>(&address), &size);
        return address;
    }

private:
    int m_descriptor;
};

std::string ToText(const sockaddr_in& address) {
    char text[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    return std::string(text) + ":" + std::to_string(ntohs(address.sin_port));
}

class Client final : public Connection {
public:
    Client(int descriptor, const sockaddr_in& peer, const std::vector<Server>& servers, size_t piece)
        : m_socket(descriptor), m_name(ToText(peer)), m_servers(servers), m_piece(piece) {
        int on = 1;
        setsockopt(m_socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    }

    void Send(std::span<const uint8_t> bytes) override { m_out.insert(m_out.end(), bytes.begin(), bytes.end()); }
    void Close() override { m_isClosing = true; }
    Endpoint Local() const override {
        sockaddr_in address = m_socket.LocalAddress();
        Endpoint local = {.address = {}, .port = ntohs(address.sin_port)};
        memcpy(local.address, &address.sin_addr, sizeof local.address);
        return local;
    }

    bool IsGone() const { return m_isGone; }
    pollfd PollEntry() const { return {m_socket, short(m_out.empty() ? POLLIN : POLLIN | POLLOUT), 0}; }
    void Run(bool hasData, bool isTick) {
        try {
            if (hasData) Receive();
            if (isTick && m_session) m_session->OnTick();
            if (!m_out.empty()) SendSome();
            if (!m_out.empty()) return;  // the rest follows in the next round
            // Tells the client that nothing follows. The client closes the connection when it has read everything.
            if (m_isClosing)
                shutdown(m_socket, SHUT_WR);
            else if (m_session)
                m_session->OnSent();
        } catch (const std::runtime_error& error) {
            Log("refused: %s", error.what());
            m_isGone = true;
        }
    }

private:
    const std::string& Name() const override { return m_name; }

    void Receive() {
        uint8_t bytes[65536];
        ssize_t size = recv(m_socket, bytes, sizeof bytes, 0);
        if (size < 0 && (errno == EAGAIN || errno == EINTR)) return;
        if (size <= 0) {
            Log("gone");
            m_isGone = true;
            return;
        }
        if (m_isClosing) return;  // now only the end of the connection matters
        m_in.insert(m_in.end(), bytes, bytes + size);
        if (!m_session) OpenSession();
        if (!m_session) return;
        ByteCursor rest = m_in;
        m_session->OnReceive(rest);
        m_in.erase(m_in.begin(), m_in.end() - ptrdiff_t(rest.size()));
    }

    void OpenSession() {
        bool isIncomplete = false;  // more bytes may still choose a server
        for (const Server& server : m_servers) {
            auto [received, expected] = std::ranges::mismatch(m_in, server.firstBytes);
            if (received == m_in.end()) isIncomplete = true;
            if (expected != server.firstBytes.end()) continue;
            m_name = server.name + " " + m_name;
            Log("here");
            m_session = server.open(*this);
            return;
        }
        if (!isIncomplete) throw std::runtime_error("the first bytes belong to none of the servers");
    }

    void SendSome() {
        ssize_t size = send(m_socket, m_out.data(), std::min(m_out.size(), m_piece), MSG_NOSIGNAL);
        if (size >= 0)
            m_out.erase(m_out.begin(), m_out.begin() + size);
        else if (errno != EAGAIN && errno != EINTR)
            m_out.clear();  // the client has gone; the connection only stays open until its last messages are read
    }

    Socket m_socket;
    std::string m_name;
    const std::vector<Server>& m_servers;
    const size_t m_piece;  // the most bytes to send at once
    std::vector<uint8_t> m_in;
    std::vector<uint8_t> m_out;
    bool m_isClosing = false;
    bool m_isGone = false;
    std::unique_ptr<Session> m_session;
};

[[noreturn]] void ThrowPortInUse(const sockaddr_in& address) {
    throw std::runtime_error("another program uses " + ToText(address) +
                             ". If ./play is running in another folder, close that game first.\n"
                             "Otherwise end the other program, or change ProductPort in src/Base/rtl/Product.h.");
}

// Listens on an address. If `port` is 0, it becomes the one that the system has chosen.
std::unique_ptr<Socket> Listen(const std::string& address, uint16_t& port) {
    auto listener = std::make_unique<Socket>(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    int on = 1;
    setsockopt(*listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in own = {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {}, .sin_zero = {}};
    if (inet_pton(AF_INET, address.c_str(), &own.sin_addr) != 1) throw std::runtime_error("no address: " + address);
    if (bind(*listener, reinterpret_cast<sockaddr*>(&own), sizeof own) || listen(*listener, SOMAXCONN)) {
        if (errno == EADDRINUSE) ThrowPortInUse(own);
        ThrowSystemError(ToText(own));
    }
    port = ntohs(listener->LocalAddress().sin_port);
    LogPrintf(kLogNotice, "listening on %s", ToText(listener->LocalAddress()).c_str());
    return listener;
}

}  // namespace

void Serve(const std::vector<std::string>& addresses, uint16_t port, const std::vector<Server>& servers, size_t piece) {
    std::signal(SIGHUP, [](int) { s_mayEnd = 1; });
    std::signal(SIGTERM, [](int) { s_mustEnd = 1; });  // ends all sessions, which saves what the players have
    std::vector<std::unique_ptr<Socket>> listeners;
    // If the system chooses the port, it does so for the first address, and the others get the same port.
    for (const std::string& address : addresses) listeners.push_back(Listen(address, port));
    std::vector<std::unique_ptr<Client>> clients;
    Clock::time_point nextTick = Clock::now() + kTick;
    while (!s_mustEnd && (!s_mayEnd || !clients.empty())) {
        std::vector<pollfd> polled;
        for (const auto& client : clients) polled.push_back(client->PollEntry());
        for (const auto& listener : listeners) polled.push_back({*listener, POLLIN, 0});
        auto wait = std::chrono::ceil<std::chrono::milliseconds>(nextTick - Clock::now()).count();
        if (poll(polled.data(), polled.size(), int(std::max<long>(wait, 0))) < 0 && errno != EINTR)
            ThrowSystemError("poll");

        bool isTick = Clock::now() >= nextTick;
        if (isTick) nextTick = Clock::now() + kTick;
        for (size_t i = 0; i < clients.size(); ++i) {
            const bool hasData = polled[i].revents & ~POLLOUT;  // also the end of the connection, or an error
            clients[i]->Run(hasData, isTick);
        }
        std::erase_if(clients, [](const auto& client) { return client->IsGone(); });

        for (const auto& listener : listeners) {  // these don't block, so it doesn't matter which has a new client
            sockaddr_in peer;
            socklen_t size = sizeof peer;
            int accepted = accept4(*listener, reinterpret_cast<sockaddr*>(&peer), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
            if (accepted >= 0) clients.push_back(std::make_unique<Client>(accepted, peer, servers, piece));
        }
    }
}
