// The TCP connections to the login and game servers. Their sockets live on the sockets' thread; whatever happens there
// is posted to the game thread, where each connection has a session.
#pragma once

#include <array>
#include <span>

#include "Platform/ExeSocket.h"

struct EvtContext;

enum class GcServerKind : uint32_t { kGame = 0, kLogin = 3 };

// The events of connections, of type kMessage. Those of one connection have its id as tag, and come in this order.
enum class GcConnEvent : uint32_t {
    kFailed = 4,     // GcServerKind; tag 0
    kConnected = 5,  // GcConnected; tag 0
    kClosed = 6,
    kDestroyed = 7,
    kData = 8,      // the received bytes
    kLookedUp = 9,  // tag 0
};
struct GcConnected {
    GcServerKind kind;
    uint32_t id;
    SocketAddress address;
    std::array<uint8_t, 20> seed;  // random, for the key
};

void GcConnInit(EvtContext* context, uint32_t port, bool absoluteNames);
void GcConnShutdown();  // closes everything; nothing is posted from now on
void GcConnWaitAll();   // until the sockets' thread has let go of everything

bool GcConnIsAuth(uint32_t id);  // whether this is the connection that GcConnSelectAuth has made last
int32_t GcConnLoginStatus();     // while no login server has answered: -1 when one may, or a GcError

void GcConnConnectGame(const SocketAddress& address, std::span<const uint8_t> preamble);
void GcConnCloseKind(GcServerKind kind);

// A connection that was announced stays until the game thread releases it.
ExeSocket* GcConnGetSocket(uint32_t id);
void GcConnRelease(uint32_t id);
void GcConnReleaseAll();
