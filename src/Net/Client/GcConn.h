// The TCP connections to the login and game servers. The socket thread handles their sockets, and posts all events to
// the game thread, where each connection has a session.
#pragma once

#include <array>
#include <span>

#include "Platform/ExeSocket.h"

struct EvtContext;

enum class GcServerKind : uint32_t { kGame = 0, kLogin = 3 };  // numbered like kGameChannel and kLoginChannel

// Events about connections, of type kMessage. Unless noted otherwise, the tag is the connection's id. A connection's
// events arrive in the order in which they happened.
enum class GcConnEvent : uint32_t {
    kFailed = 4,     // data: GcServerKind; tag: 0
    kConnected = 5,  // data: GcConnected; tag: 0
    kClosed = 6,
    kDestroyed = 7,
    kData = 8,      // data: the received bytes
    kLookedUp = 9,  // tag: 0
};
struct GcConnected {
    GcServerKind kind;
    uint32_t id;
    SocketAddress address;
    std::array<uint8_t, 20> seed;  // random, for the key agreement
};

void GcConnInit(EvtContext* context, uint32_t port, bool absoluteNames);
void GcConnShutdown();  // closes everything; nothing is posted from now on
void GcConnWaitAll();   // waits until the socket thread has released everything

bool GcConnIsCurrentAuth(uint32_t id);  // whether this is the latest connection that GcConnSelectAuth has made
// Call this if no login server has answered. Returns -1 if a server may still answer, and otherwise a GcError.
int32_t GcConnLoginStatus();

void GcConnConnectGame(const SocketAddress& address, std::span<const uint8_t> preamble);
void GcConnCloseKind(GcServerKind kind);

// After kConnected, a connection stays in memory until the game thread releases it.
ExeSocket* GcConnGetSocket(uint32_t id);
void GcConnRelease(uint32_t id);
void GcConnReleaseAll();
