#include "Net/Diag/DiagTalk.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace {

constexpr uint32_t kPatienceMs = 10000;     // for one look-up, or for all connections together
constexpr size_t kLongestAnswer = 1 << 16;  // in bytes; no honest server sends more

// The state of the DiagLookUp or DiagConnectAll that is running; there is only one at a time. The threads that report
// its results change it under s_lock.
std::mutex s_lock;
std::condition_variable s_change;

std::vector<SocketAddress>* s_addresses;
bool s_isLookingUp;

std::vector<DiagConnection>* s_connections;
std::vector<ExeSocket*> s_sockets;  // by connection; null: not connected
size_t s_openConnections;
bool s_wantsAnswer;

// Waits until `isOver` returns true, the user cancels, or kPatienceMs have passed.
template <class Condition>
void Wait(std::unique_lock<std::mutex>& hold, const std::atomic<bool>& isCancelled, Condition isOver) {
    auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(kPatienceMs);
    while (!isOver() && !isCancelled && std::chrono::steady_clock::now() < end)
        s_change.wait_for(hold, std::chrono::milliseconds(100));
}

void OnLookUp(UserWord, const char16_t*, uint32_t count, const SocketAddress* addresses) {
    std::lock_guard hold(s_lock);
    s_addresses->assign(addresses, addresses + count);
    s_isLookingUp = false;
    s_change.notify_one();
}

bool OnSocket(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner) {
    std::lock_guard hold(s_lock);
    if (code == SocketCode::kFailed || code == SocketCode::kConnected) owner = record->connect.user;
    size_t index = owner;  // the connection's index, which the socket keeps as its owner
    DiagConnection& connection = (*s_connections)[index];
    switch (code) {
        case SocketCode::kConnected:
            connection.isConnected = true;
            s_sockets[index] = socket;
            return s_wantsAnswer;  // false closes the connection
        case SocketCode::kData:
            connection.answer.append(reinterpret_cast<const char*>(record->data.data), record->data.size);
            record->data.consumed = record->data.size;
            return connection.answer.size() < kLongestAnswer;
        case SocketCode::kClosed: SocketDestroy(socket); break;
        case SocketCode::kFailed: break;
    }
    s_sockets[index] = nullptr;
    --s_openConnections;
    s_change.notify_one();
    return false;
}

}  // namespace

std::vector<SocketAddress> DiagLookUp(const std::u16string& host, uint32_t port, const std::atomic<bool>& isCancelled) {
    std::vector<SocketAddress> addresses;
    std::unique_lock hold(s_lock);
    s_addresses = &addresses;
    s_isLookingUp = true;
    uint32_t id;
    ExeAddrLookup(id, OnLookUp, host.c_str(), port, 0);
    Wait(hold, isCancelled, [] { return !s_isLookingUp; });
    if (s_isLookingUp) ExeAddrLookupCancel(OnLookUp, id);
    // OnLookUp is called even after a cancel, and writes to `addresses`.
    s_change.wait(hold, [] { return !s_isLookingUp; });
    return addresses;
}

void DiagConnectAll(std::vector<DiagConnection>& connections, const std::string& request,
                    const std::atomic<bool>& isCancelled) {
    std::unique_lock hold(s_lock);
    s_connections = &connections;
    s_sockets.assign(connections.size(), nullptr);
    s_openConnections = connections.size();
    s_wantsAnswer = !request.empty();
    uint32_t id;
    for (size_t i = 0; i < connections.size(); ++i)
        SocketConnect(id, connections[i].address, OnSocket, i, request.data(), uint32_t(request.size()));
    Wait(hold, isCancelled, [] { return s_openConnections == 0; });
    s_wantsAnswer = false;  // connections that are made from now on are closed at once
    constexpr uint32_t kAll = 0;
    SocketKick(OnSocket, kAll);  // ends only the attempts that aren't connected yet
    for (ExeSocket* socket : s_sockets)
        if (socket) SocketShutdown(socket);
    s_change.wait(hold, [] { return s_openConnections == 0; });
}
