#include "Host/HostSocket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <strings.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace {

// How often a request to connect is repeated. With ever longer pauses, this takes half a minute.
constexpr int kConnectTries = 4;
// A connection can also die silently, such as when a cable is pulled. We give it up after half a minute, too. By
// default, the system would keep trying for a quarter of an hour, or for ever if there is nothing to send.
constexpr int kGiveUpMs = 30'000;
// A silent connection is probed after 10 seconds. If there is no answer, it is probed every second, so that it survives
// if the line comes back in time.
constexpr int kFirstProbeSeconds = 10, kNextProbeSeconds = 1;

void SetOption(int socket, int level, int option, int value) {
    setsockopt(socket, level, option, &value, sizeof value);
}

int64_t Result(ssize_t count) {
    bool isBusy = count < 0 && (errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR);
    return isBusy ? kHostSocketBusy : count;
}

// Searches a file with lines like "127.0.0.1  File1.quellmark.example  File2.quellmark.example  # on this computer".
void FindInHostsFile(std::string host, std::vector<uint32_t>& addresses) {
    if (host.ends_with('.')) host.pop_back();  // an absolute name
    const char* path = getenv("QM_HOSTS");
    std::ifstream file(path ? path : "");
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line.substr(0, line.find('#')));
        std::string word;
        in_addr address;
        if (!(words >> word) || inet_pton(AF_INET, word.c_str(), &address) != 1) continue;
        while (words >> word)
            if (strcasecmp(word.c_str(), host.c_str()) == 0) addresses.push_back(address.s_addr);
    }
}

}  // namespace

int HostSocketBeginConnect(const HostEndpoint& to, uint32_t sendBuffer, uint32_t receiveBuffer) {
    int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (socket < 0) return -1;
    if (sendBuffer) SetOption(socket, SOL_SOCKET, SO_SNDBUF, int(sendBuffer));
    if (receiveBuffer) SetOption(socket, SOL_SOCKET, SO_RCVBUF, int(receiveBuffer));
    SetOption(socket, IPPROTO_TCP, TCP_SYNCNT, kConnectTries);
    SetOption(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, kGiveUpMs);
    SetOption(socket, SOL_SOCKET, SO_KEEPALIVE, true);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPIDLE, kFirstProbeSeconds);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPINTVL, kNextProbeSeconds);
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = to.port, .sin_addr = {to.address}, .sin_zero = {}};
    // If this fails at once, HostSocketOutcome reports that, too.
    connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    return socket;
}

bool HostSocketOutcome(int socket, HostEndpoint& peer) {
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error) return false;
    sockaddr_in address;
    size = sizeof address;
    if (getpeername(socket, reinterpret_cast<sockaddr*>(&address), &size) != 0) return false;
    peer = {address.sin_addr.s_addr, address.sin_port};
    return true;
}

void HostSocketShutdown(int socket) { shutdown(socket, SHUT_RDWR); }
void HostSocketClose(int socket) { close(socket); }
void HostSocketSetNoDelay(int socket, bool on) { SetOption(socket, IPPROTO_TCP, TCP_NODELAY, on); }

int64_t HostSocketSend(int socket, const void* data, size_t size) {
    return Result(send(socket, data, size, MSG_NOSIGNAL));
}
int64_t HostSocketReceive(int socket, void* buffer, size_t size) { return Result(recv(socket, buffer, size, 0)); }

void HostWatchWait(std::vector<HostWatch>& watches) {
    std::vector<pollfd> polls;
    int limitMs = -1;  // none
    for (const HostWatch& watch : watches) {
        polls.push_back({watch.descriptor, short(POLLIN | (watch.forWriting ? POLLOUT : 0)), 0});
        if (watch.descriptor < 0) limitMs = 0;
    }
    poll(polls.data(), polls.size(), limitMs);
    for (size_t i = 0; i < polls.size(); ++i) watches[i].isReady = watches[i].descriptor < 0 || polls[i].revents;
}

int HostWakeCreate() { return eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC); }
void HostWakeSignal(int wake) { eventfd_write(wake, 1); }
void HostWakeClear(int wake) {
    eventfd_t value;
    eventfd_read(wake, &value);
}

std::vector<uint32_t> HostLookUp(const std::string& host) {
    std::vector<uint32_t> addresses;
    FindInHostsFile(host, addresses);
    if (!addresses.empty()) return addresses;
    addrinfo wanted = {.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return addresses;
    for (const addrinfo* at = found; at; at = at->ai_next)
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(at->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(found);
    return addresses;
}
