#include "Platform/ExeSocket.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "Base/rtl/Array.h"
#include "Host/HostSocket.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeIoParts.h"
#include "Platform/ExeThread.h"

// A socket belongs to the thread "W9xSock" until its connection has ended, and then to its owner.
struct ExeSocket {
    uint32_t id;
    SocketOwnerCallback callback;
    UserWord user;
    uint32_t firstSentByte;
    UserWord owner = 0;
    uint32_t received = 0;
    uint8_t buffer[2 * kSocketPacketBytes];  // what the owner left unread, and newer data

    // The members from here on need the lock. Only the thread "W9xSock" may read the first two without it, as no other
    // thread changes them.
    int descriptor;  // -1 once the connection has ended
    bool isConnected = false;
    Array<uint8_t> pending = Array<uint8_t>(256);
};

namespace {

constexpr int kReceivesInARow = 32;  // after this many, it is the other connections' turn

// Never destroyed: the thread may outlive the static objects.
struct State {
    std::mutex lock;
    Array<ExeSocket*> sockets{12};  // connecting and connected ones
    uint32_t lastId = 0;
    int wake = HostWakeCreate();
    bool isStopping = false;
    HostThread* thread = nullptr;
};
State& s_sockets = *new State;

// Sends as many bytes as the connection takes now, and returns their number. Needs the lock.
uint32_t Send(const ExeSocket& socket, const uint8_t* data, uint32_t size) {
    uint32_t sent = 0;
    while (sent < size) {
        int64_t count = HostSocketSend(socket.descriptor, data + sent, size - sent);
        if (count <= 0) break;  // the connection is busy, or it has ended, which the socket thread will notice
        sent += uint32_t(count);
    }
    return sent;
}

void SendPending(ExeSocket& socket) {
    std::lock_guard hold(s_sockets.lock);
    socket.pending.RemoveAt(0, Send(socket, socket.pending.Data(), socket.pending.Count()));
    if (socket.pending.IsEmpty()) socket.pending.Free();
}

void Disconnect(ExeSocket* socket) {
    std::lock_guard hold(s_sockets.lock);
    Array<ExeSocket*>& sockets = s_sockets.sockets;
    sockets.RemoveAt(uint32_t(std::find(sockets.begin(), sockets.end(), socket) - sockets.begin()));
    if (socket->descriptor >= 0) HostSocketClose(socket->descriptor);
    socket->descriptor = -1;
}

void Close(ExeSocket* socket) {
    Disconnect(socket);
    socket->callback(socket, SocketCode::kClosed, nullptr, socket->owner);  // may free the socket
}

void FinishConnecting(ExeSocket* socket) {
    HostEndpoint peer = {};
    bool isConnected = HostSocketOutcome(socket->descriptor, peer);
    SocketRecord record = {.connect = {.user = socket->user, .peer = {}, .firstSentByte = socket->firstSentByte}};
    if (!isConnected) {
        Disconnect(socket);
        socket->callback(nullptr, SocketCode::kFailed, &record, socket->owner);
        delete socket;
        return;
    }
    record.connect.peer = {.family = kSocketIpv4, .port = peer.port, .address = peer.address, .zero = {}};
    {
        std::lock_guard hold(s_sockets.lock);
        socket->isConnected = true;
    }
    SendPending(*socket);
    if (!socket->callback(socket, SocketCode::kConnected, &record, socket->owner)) Close(socket);
}

// Passes received data to the owner, including any that came just before the end. Returns false if the connection is
// over.
bool Receive(ExeSocket* socket) {
    for (int i = 0; i < kReceivesInARow; ++i) {
        uint32_t space = sizeof socket->buffer - socket->received;
        if (!space) return false;  // the owner leaves the data unread
        int64_t count = HostSocketReceive(socket->descriptor, socket->buffer + socket->received, space);
        if (count == kHostSocketBusy) return true;
        if (count <= 0) return false;
        socket->received += uint32_t(count);

        SocketRecord record = {.data = {.data = socket->buffer, .size = socket->received, .consumed = 0}};
        if (!socket->callback(socket, SocketCode::kData, &record, socket->owner)) return false;
        uint32_t consumed = std::min(record.data.consumed, socket->received);
        socket->received -= consumed;
        MemMove(socket->buffer, socket->buffer + consumed, socket->received);
    }
    return true;
}

void Serve(ExeSocket* socket) {
    if (!socket->isConnected) return FinishConnecting(socket);
    SendPending(*socket);
    if (!Receive(socket)) Close(socket);
}

uint32_t RunSockets(ExeThreadRecord&) {
    for (;;) {
        HostWakeClear(s_sockets.wake);  // comes first, so that any later change ends the wait
        std::vector<ExeSocket*> sockets;
        std::vector<HostWatch> watches;
        {
            std::lock_guard hold(s_sockets.lock);
            if (s_sockets.isStopping) return 0;
            for (ExeSocket* socket : s_sockets.sockets) {
                sockets.push_back(socket);
                // A connection that is being made can be written to as soon as it is ready, or has failed.
                const bool waitsToWrite = !socket->isConnected || !socket->pending.IsEmpty();
                watches.push_back({.descriptor = socket->descriptor, .forWriting = waitsToWrite, .isReady = false});
            }
        }
        watches.push_back({.descriptor = s_sockets.wake, .forWriting = false, .isReady = false});
        HostWatchWait(watches);
        for (size_t i = 0; i < sockets.size(); ++i)
            if (watches[i].isReady) Serve(sockets[i]);
    }
}

}  // namespace

void SocketConnect(uint32_t& id, const SocketAddress& address, SocketOwnerCallback callback, UserWord user,
                   const void* data, uint32_t size, uint32_t sendBuffer, uint32_t receiveBuffer) {
    ExeIoEnsureStarted();  // ExeIoShutdown then stops our thread when the process exits
    auto* bytes = static_cast<const uint8_t*>(data);
    auto* socket = new ExeSocket{
        .callback = callback,
        .user = user,
        .firstSentByte = size ? bytes[0] : 0u,
        .descriptor = HostSocketBeginConnect({address.address, address.port}, sendBuffer, receiveBuffer),
    };
    socket->pending.Append(bytes, size);

    std::lock_guard hold(s_sockets.lock);
    if (++s_sockets.lastId == 0) ++s_sockets.lastId;  // 0 is no socket
    id = socket->id = s_sockets.lastId;
    s_sockets.sockets.Add(socket);
    if (!s_sockets.thread) s_sockets.thread = ThreadCreate(RunSockets, 0, u"W9xSock");
    HostWakeSignal(s_sockets.wake);
}

void SocketKick(SocketOwnerCallback callback, uint32_t id) {
    std::lock_guard hold(s_sockets.lock);
    for (ExeSocket* socket : s_sockets.sockets) {
        bool isMeant = id ? socket->id == id : socket->callback == callback;
        if (isMeant && !socket->isConnected) HostSocketShutdown(socket->descriptor);
    }
}

bool SocketSend(ExeSocket* socket, const void* data, uint32_t size) {
    std::lock_guard hold(s_sockets.lock);
    if (socket->descriptor < 0) return false;
    auto* bytes = static_cast<const uint8_t*>(data);
    bool isFree = socket->pending.IsEmpty();
    uint32_t sent = isFree ? Send(*socket, bytes, size) : 0;
    socket->pending.Append(bytes + sent, size - sent);
    // The thread sends the rest when the connection takes more.
    if (isFree && sent < size) HostWakeSignal(s_sockets.wake);
    return true;
}

void SocketShutdown(ExeSocket* socket) {
    std::lock_guard hold(s_sockets.lock);
    if (socket->descriptor >= 0) HostSocketShutdown(socket->descriptor);
}

void SocketDestroy(ExeSocket* socket) {
    {
        std::lock_guard hold(s_sockets.lock);
        EdCheck(socket->descriptor < 0);
    }
    delete socket;
}

void SocketSetNagle(ExeSocket* socket, bool on) {
    std::lock_guard hold(s_sockets.lock);
    if (socket->descriptor >= 0) HostSocketSetNoDelay(socket->descriptor, !on);
}

void W9xSockStop() {
    {
        std::lock_guard hold(s_sockets.lock);
        if (!s_sockets.thread) return;
        s_sockets.isStopping = true;
        HostWakeSignal(s_sockets.wake);
    }
    HostThreadWait(s_sockets.thread, kHostNoLimit);
    HostThreadClose(s_sockets.thread);
    s_sockets.thread = nullptr;
    s_sockets.isStopping = false;
}
