// TCP connections. Their owner is told of everything on the thread "W9xSock", with no lock held; sending works from any
// thread and keeps what cannot go out at once.
#pragma once

#include "Base/rtl/Types.h"

struct ExeSocket;

constexpr uint32_t kSocketPacketBytes = 1460;  // the most that one packet carries

// An IPv4 address as records and messages hold it; port and address are in network byte order.
constexpr uint16_t kSocketIpv4 = 2;
struct SocketAddress {
    uint16_t family;  // kSocketIpv4
    uint16_t port;
    uint32_t address;
    uint8_t zero[16];
};
static_assert(sizeof(SocketAddress) == 24);

enum class SocketCode : uint32_t {
    kFailed = 0,     // the connection was not made; no socket
    kConnected = 1,  // answer false to close it at once
    kClosed = 2,     // call SocketDestroy, now or later
    kData = 4,       // answer false to shut it down
};

struct SocketConnectRecord {  // kFailed, kConnected
    UserWord user;
    SocketAddress peer;
    uint32_t firstByte;  // of the data given to SocketConnect
};
struct SocketDataRecord {  // kData
    const uint8_t* data;
    uint32_t size;
    uint32_t consumed;  // the owner sets it; the rest comes again, with more behind it
};
union SocketRecord {
    SocketConnectRecord connect;
    SocketDataRecord data;
};
// `owner` is a word that the owner keeps in the socket, 0 at first. `record` is null for kClosed.
using SocketOwnerCallback = bool (*)(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner);

// `id` is set before the owner is called. `data` goes out first when the connection is made. A buffer size of 0 leaves
// the system's own. The owner hears exactly once whether it worked, and exactly once that a connection has ended.
void SocketConnect(uint32_t& id, const SocketAddress& address, SocketOwnerCallback callback, UserWord user,
                   const void* data, uint32_t size, uint32_t sendBuffer = 0, uint32_t receiveBuffer = 0);
void SocketKick(SocketOwnerCallback callback, uint32_t id);  // settle a pending connection; 0: all of the callback's
bool SocketSend(ExeSocket* socket, const void* data, uint32_t size);  // false: closed
void SocketShutdown(ExeSocket* socket);                               // kClosed follows
void SocketDestroy(ExeSocket* socket);
void SocketSetNagle(ExeSocket* socket, bool on);  // on: small sends may wait for each other

// Addresses and host names.
bool ExeAddrParse(SocketAddress& address, const char16_t* text, uint32_t defaultPort);
enum class ExeAddrFormat : uint32_t { kHost, kHostAndPort };
size_t ExeAddrToString(const SocketAddress& address, char16_t* out, size_t size, ExeAddrFormat format);
int ExeAddrCompare(const SocketAddress& a, const SocketAddress& b);
bool ExeAddrSameHost(const SocketAddress& a, const SocketAddress& b);
uint16_t ExeAddrGetPort(const SocketAddress& address);
void SocketHtons(uint16_t port, SocketAddress& address);

// Called on the thread "ExeLookup"; count 0: not found, or cancelled. The addresses live as long as the call.
using ExeLookupCallback = void (*)(UserWord user, const char16_t* host, uint32_t count, const SocketAddress* addresses);
void ExeAddrLookup(uint32_t& id, ExeLookupCallback callback, const char16_t* host, uint32_t defaultPort, UserWord user);
void ExeAddrLookupCancel(ExeLookupCallback callback, uint32_t id);  // 0: all of the callback's
