// The file servers that are known, and which of them to take.
#pragma once

#include <memory>
#include <optional>

#include "Base/rtl/List.h"
#include "Net/File/FcConnection.h"

// An address; it stays known until the client stops.
struct FcServer {
    Link<FcServer> link;
    uint32_t list = 0;
    SocketAddress address = {};
    bool hasFailed = false;    // try its other port next time
    uint32_t lastAttempt = 0;  // a time of ExeTimeMs
    bool isConnecting = false;
    std::unique_ptr<FcConnection> connection;
    std::optional<uint32_t> latency;  // from the attempt to its first message; without one it isn't ready
};

// The host names fall into three lists, so that servers at different places are tried side by side.
using FcServerList = List<FcServer, &FcServer::link>;
constexpr uint32_t kFcServerLists = 3;
using FcServerLists = FcServerList[kFcServerLists];

// The server to use from now on. Null: stay with the current one, or wait for a better one than those that are ready.
FcServer* FcServerChoose(const FcServerLists& lists, const FcServer* current, uint32_t now);
