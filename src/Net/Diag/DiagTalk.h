// Looking up and calling hosts, for threads that can wait for it.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Platform/ExeSocket.h"

constexpr uint32_t kDiagPatienceMs = 10000;

std::vector<SocketAddress> DiagLookUp(const std::u16string& host, uint32_t port, const std::atomic<bool>& isCancelled);

struct DiagCall {
    SocketAddress address;
    bool isConnected = false;
    std::string answer;  // to the request, up to the end of the connection. An endless one is cut off
};
// Calls all of them at the same time. Without a request it is enough to be connected.
void DiagTalk(std::vector<DiagCall>& calls, const std::string& request, const std::atomic<bool>& isCancelled);
