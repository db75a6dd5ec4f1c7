// The known file servers, and the choice among them.
#pragma once

#include <memory>
#include <optional>

#include "Base/rtl/List.h"
#include "Net/File/FcConnection.h"

constexpr uint32_t kFcRetryMs = 10000;  // between two attempts at the same server

// A server's address and state. Servers stay known until the client stops.
struct FcServer {
    Link<FcServer> link;
    uint32_t list = 0;  // its index in FcServerLists
    SocketAddress address = {};
    bool hasFailed = false;    // try its other port next time
    uint32_t lastAttempt = 0;  // a time of ExeTimeMs
    bool isConnecting = false;
    std::unique_ptr<FcConnection> connection;
    std::optional<uint32_t> latency;  // in ms, from the attempt to the server's first message; not set: it isn't ready
};

// The host names are divided into three lists, so that servers in different places are tried at the same time.
using FcServerList = List<FcServer, &FcServer::link>;
constexpr uint32_t kFcServerLists = 3;
using FcServerLists = FcServerList[kFcServerLists];

// Returns the server to use from now on. Null: stay with the current one, or wait for a better one.
FcServer* FcServerFindBetter(const FcServerLists& lists, const FcServer* current, uint32_t now);
