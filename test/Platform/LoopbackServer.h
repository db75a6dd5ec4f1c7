// The other side of a connection: a server on a port of this machine that the system picks.
#pragma once

#include <linux/filter.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "Platform/ExeSocket.h"

class LoopbackPeer {
public:
    explicit LoopbackPeer(int socket) : m_socket(socket) {}
    LoopbackPeer(const LoopbackPeer&) = delete;
    ~LoopbackPeer() { close(m_socket); }

    void Send(const std::string& text) { send(m_socket, text.data(), text.size(), MSG_NOSIGNAL); }
    // Waits for some bytes. Returns nothing once the connection has ended.
    std::string Receive(size_t most) {
        std::string text(most, 0);
        ssize_t count = recv(m_socket, text.data(), most, 0);
        text.resize(count > 0 ? size_t(count) : 0);
        return text;
    }
    // Silently drops all that arrives from now on. Returns false if only the system's administrator may do so.
    bool CutLine() {
        sock_filter dropAll = BPF_STMT(BPF_RET | BPF_K, 0);
        const sock_fprog program{1, &dropAll};
        return setsockopt(m_socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program) == 0;
    }
    void MendLine() {
        int unused = 0;
        setsockopt(m_socket, SOL_SOCKET, SO_DETACH_FILTER, &unused, sizeof unused);
    }

private:
    int m_socket;
};

class LoopbackServer {
public:
    explicit LoopbackServer(int backlog = 8) {
        sockaddr_in address = {
            .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t size = sizeof address;
        bind(m_socket, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        listen(m_socket, backlog);
        m_address = {kSocketIpv4, address.sin_port, address.sin_addr.s_addr, {}};
    }
    ~LoopbackServer() { close(m_socket); }

    const SocketAddress& Address() const { return m_address; }
    int Accept() { return accept(m_socket, nullptr, nullptr); }

private:
    int m_socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    SocketAddress m_address;
};
