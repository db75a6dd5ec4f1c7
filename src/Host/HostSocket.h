// TCP connections that never block, and a way to wait for many of them at once. A socket is a descriptor; -1: none. A
// function that fails leaves the reason in errno.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct HostEndpoint {  // both in network byte order
    uint32_t address;  // IPv4
    uint16_t port;
};

// Begins to connect. Once the socket is ready, HostSocketOutcome says whether that succeeded. A buffer size of 0 means
// the system's default.
int HostSocketBeginConnect(const HostEndpoint& to, uint32_t sendBuffer, uint32_t receiveBuffer);
bool HostSocketOutcome(int socket, HostEndpoint& peer);  // true: connected
void HostSocketShutdown(int socket);                     // ends sending and receiving; the socket becomes ready
void HostSocketClose(int socket);
void HostSocketSetNoDelay(int socket, bool on);

// Both return the number of bytes sent or received, 0 at the end of the connection, kHostSocketBusy if they would have
// to wait, or -1.
constexpr int64_t kHostSocketBusy = -2;
int64_t HostSocketSend(int socket, const void* data, size_t size);
int64_t HostSocketReceive(int socket, void* buffer, size_t size);

struct HostWatch {
    int descriptor;   // -1 is always ready, so that a failed HostSocketBeginConnect is noticed
    bool forWriting;  // also wait until the socket can be written to
    bool isReady;
};
void HostWatchWait(std::vector<HostWatch>& watches);  // until one of them is ready

// A descriptor with which another thread can end a wait. It is ready from HostWakeSignal until HostWakeClear.
int HostWakeCreate();
void HostWakeSignal(int wake);
void HostWakeClear(int wake);

// Returns a host's IPv4 addresses. This may take as long as the network needs. The environment variable QM_HOSTS may
// name a file like /etc/hosts, which is searched first, so that a game can find servers on the same computer.
std::vector<uint32_t> HostLookUp(const std::string& host);
