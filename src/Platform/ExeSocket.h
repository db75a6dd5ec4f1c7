// TCP connections. The callback of a connection's owner runs on the thread "W9xSock", with no lock held. Any thread can
// send data. Data that can't be sent immediately is kept until it can.
#pragma once

#include "Base/rtl/Types.h"

struct ExeSocket;

constexpr uint32_t kSocketPacketBytes = 1460;  // how much data fits into one packet

// An IPv4 address as stored in records and messages. `port` and `address` are in network byte order.
constexpr uint16_t kSocketIpv4 = 2;
struct SocketAddress {
    uint16_t family;  // always kSocketIpv4
    uint16_t port;
    uint32_t address;
    uint8_t zero[16];
};
static_assert(sizeof(SocketAddress) == 24);

enum class SocketCode : uint32_t {
    kFailed = 0,     // the connection was not made; there is no socket
    kConnected = 1,  // return false to close the connection
    kClosed = 2,     // call SocketDestroy, now or later
    kData = 4,       // return false to close the connection
};

struct SocketConnectRecord {  // kFailed, kConnected
    UserWord user;
    SocketAddress peer;
    uint32_t firstSentByte;  // the first byte of the data given to SocketConnect: which kind of server was called
};
struct SocketDataRecord {  // kData
    const uint8_t* data;
    uint32_t size;
    uint32_t consumed;  // set by the owner; the remaining bytes come again, followed by newer ones
};
union SocketRecord {
    SocketConnectRecord connect;
    SocketDataRecord data;
};
// `owner` is a value that the owner can store in the socket, 0 at first. `record` is null for kClosed.
using SocketOwnerCallback = bool (*)(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner);

// `id` is set before the first call of `callback`. `data` is sent as soon as the connection is made. A buffer size of 0
// means the system's default. The callback gets either kFailed or kConnected, exactly once, and after kConnected
// exactly one kClosed.
void SocketConnect(uint32_t& id, const SocketAddress& address, SocketOwnerCallback callback, UserWord user,
                   const void* data, uint32_t size, uint32_t sendBuffer = 0, uint32_t receiveBuffer = 0);
// Gives up an attempt to connect: it fails, unless it has just succeeded. 0: all attempts with this callback.
void SocketKick(SocketOwnerCallback callback, uint32_t id);
bool SocketSend(ExeSocket* socket, const void* data, uint32_t size);  // returns false if the connection is closed
void SocketShutdown(ExeSocket* socket);                               // the callback then gets kClosed
void SocketDestroy(ExeSocket* socket);
void SocketSetNagle(ExeSocket* socket, bool on);  // on: small amounts of data may be delayed and sent together

// Addresses and host names.
bool ExeAddrParse(SocketAddress& address, const char16_t* text, uint32_t defaultPort);
enum class ExeAddrFormat : uint32_t { kHost, kHostAndPort };
size_t ExeAddrToString(const SocketAddress& address, char16_t* out, size_t size, ExeAddrFormat format);
int ExeAddrCompare(const SocketAddress& a, const SocketAddress& b);  // 0: the same host and port; the sign says nothing
bool ExeAddrSameHost(const SocketAddress& a, const SocketAddress& b);
uint16_t ExeAddrGetPort(const SocketAddress& address);
void SocketHtons(uint16_t port, SocketAddress& address);  // sets the address's port

// Called on the thread "ExeLookup". `count` is 0 if the host wasn't found or the look-up was cancelled. The addresses
// are only valid during the call. `host` is the text given to ExeAddrLookup: a name, or a name and a port ("host:80").
using ExeLookupCallback = void (*)(UserWord user, const char16_t* host, uint32_t count, const SocketAddress* addresses);
// `id` is set before the callback runs, which may be before ExeAddrLookup returns.
void ExeAddrLookup(uint32_t& id, ExeLookupCallback callback, const char16_t* host, uint32_t defaultPort, UserWord user);
void ExeAddrLookupCancel(ExeLookupCallback callback, uint32_t id);  // 0: all look-ups with this callback
