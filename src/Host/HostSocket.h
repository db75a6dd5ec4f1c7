// TCP connections that never block, and a way to wait for many of them at once. A socket is a descriptor, or -1 if
// there is none. A function that fails leaves the reason in errno.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct HostEndpoint {  // both members are in network byte order
    uint32_t address;  // an IPv4 address
    uint16_t port;
};

// Begins to connect. When the socket is ready, HostSocketOutcome returns whether the connection was made. A buffer size
// of 0 means the system's default.
int HostSocketConnect(const HostEndpoint& to, uint32_t sendBuffer, uint32_t receiveBuffer);
bool HostSocketOutcome(int socket, HostEndpoint& peer);  // returns true if the connection was made
void HostSocketShutdown(int socket);  // ends both directions of the connection; the socket then becomes ready
void HostSocketClose(int socket);
void HostSocketSetNoDelay(int socket, bool on);

// Both functions return the number of bytes sent or received, 0 at the end of the connection, kHostSocketBusy if they
// would have to wait, or -1.
constexpr int64_t kHostSocketBusy = -2;
int64_t HostSocketSend(int socket, const void* data, size_t size);
int64_t HostSocketReceive(int socket, void* buffer, size_t size);

struct HostWatch {
    int descriptor;  // -1 counts as always ready
    // True: also waits until the socket accepts data. False: only waits for received data, or the end of the
    // connection.
    bool forWriting;
    bool isReady;
};
void HostWatchWait(std::vector<HostWatch>& watches);  // waits until at least one of the descriptors is ready

// A descriptor that ends a wait from another thread. It is ready from HostWakeSet until HostWakeClear.
int HostWakeCreate();
void HostWakeSet(int wake);
void HostWakeClear(int wake);

// Returns a host's IPv4 addresses. This may take as long as the network needs. The environment variable QM_HOSTS may
// name a file like /etc/hosts, which is searched first, so that a game can find servers on the same computer.
std::vector<uint32_t> HostLookUp(const std::string& host);
