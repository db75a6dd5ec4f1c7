// The known file servers, and the function that chooses one of them.
#pragma once

#include <memory>
#include <optional>

#include "Base/rtl/List.h"
#include "Net/File/FcConnection.h"

// A server's address and state. Servers stay known until the client stops.
struct FcServer {
    Link<FcServer> link;
    uint32_t list = 0;  // the index in FcServerLists of the list to which the server belongs
    SocketAddress address = {};
    bool hasFailed = false;    // the next attempt uses the other port
    uint32_t lastAttempt = 0;  // the time of the last attempt, from ExeTimeMs
    bool isConnecting = false;
    std::unique_ptr<FcConnection> connection;
    // The time in ms from the attempt to the server's first message; not set: the server isn't ready.
    std::optional<uint32_t> latency;
};

// The host names are divided into three lists, so that servers in different places are tried at the same time.
using FcServerList = List<FcServer, &FcServer::link>;
constexpr uint32_t kFcServerLists = 3;
using FcServerLists = FcServerList[kFcServerLists];

// Returns the server to use from now on. Null: stay with the current server, or wait for a better one.
FcServer* FcServerChoose(const FcServerLists& lists, const FcServer* current, uint32_t now);
