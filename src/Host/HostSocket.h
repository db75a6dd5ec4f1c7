// TCP connections that never block, and waiting for many of them at once. A socket is a descriptor; -1 is none.
// What fails leaves its reason in errno.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct HostEndpoint {  // both in network byte order
    uint32_t address;  // IPv4
    uint16_t port;
};

// Begins to connect. How that went shows in HostSocketOutcome once the socket is ready.
int HostSocketConnect(const HostEndpoint& to, uint32_t sendBuffer, uint32_t receiveBuffer);  // 0: the system's own size
bool HostSocketOutcome(int socket, HostEndpoint& peer);                                      // true: connected
void HostSocketShutdown(int socket);  // in both directions; the socket becomes ready
void HostSocketClose(int socket);
void HostSocketSetNoDelay(int socket, bool on);

// The bytes taken or received, 0 at the connection's end, kHostSocketBusy when it has to wait, or -1.
constexpr int64_t kHostSocketBusy = -2;
int64_t HostSocketSend(int socket, const void* data, size_t size);
int64_t HostSocketReceive(int socket, void* buffer, size_t size);

struct HostWatch {
    int descriptor;   // -1 is always ready
    bool forWriting;  // as well as for reading and for the end
    bool isReady;
};
void HostWatchWait(std::vector<HostWatch>& watches);  // until one of them is ready

// A descriptor that is ready from HostWakeSet to HostWakeClear: to end a wait from another thread.
int HostWakeCreate();
void HostWakeSet(int wake);
void HostWakeClear(int wake);

// The IPv4 addresses of a host. This takes as long as the network likes. The environment variable QM_HOSTS may name a
// file like /etc/hosts that is asked first: so a game finds servers on the same computer.
std::vector<uint32_t> HostLookUp(const std::string& host);
