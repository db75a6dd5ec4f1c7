// Looks hosts up and connects to them, for threads that can wait for the result.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Platform/ExeSocket.h"

std::vector<SocketAddress> DiagLookUp(const std::u16string& host, uint32_t port, const std::atomic<bool>& isCancelled);

struct DiagConnection {
    SocketAddress address;
    bool isConnected = false;
    std::string answer;  // everything that arrived until the connection ended, up to a limit
};
// Connects to all hosts at the same time, and sends each one the request. Without a request, a connection is closed as
// soon as it is made.
void DiagConnectAll(std::vector<DiagConnection>& connections, const std::string& request,
                    const std::atomic<bool>& isCancelled);
