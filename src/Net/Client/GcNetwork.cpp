// Starts and ends the network, and handles its events on the game thread.
#include <cstring>

#include "Base/rtl/Hash.h"
#include "Engine/Event/Evt.h"
#include "Net/Client/GameMsg.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcGame.h"
#include "Net/Client/GcMotd.h"
#include "Net/Client/GcPortal.h"
#include "Net/Client/GcSession.h"
#include "Net/Client/GcTransaction.h"

namespace {

constexpr uint32_t kFlushDelayMs = 0;              // none: GcFlushSends collects a whole frame's messages anyway
constexpr int32_t kPriorityAboveGameHandlers = 1;  // OnEvent runs first, and keeps its events from the others

struct Server {
    HashNode<Server> node;
    uint32_t id;
    ExeSocket* socket;
    std::unique_ptr<GcSession> session;
};

Hash<Server, &Server::node, &Server::id> s_servers;
MsgFlushList* s_flushList = nullptr;

void OnConnected(const GcConnected& connected) {
    ExeSocket* socket = GcConnGetSocket(connected.id);
    auto* server = new Server{.id = connected.id, .socket = socket};
    s_servers.Insert(server);
    auto open = connected.kind == GcServerKind::kLogin ? GcAuthOpen : GcGameOpen;
    server->session = open(connected, server->socket);
}

void Destroy(Server* server) {
    server->session.reset();
    s_servers.Remove(server);
    GcConnRelease(server->id);
    delete server;
}

void OnServerEvent(Server& server, GcConnEvent event, std::span<const uint8_t> data) {
    switch (event) {
        case GcConnEvent::kData:
            if (!server.session->OnData(data) && server.socket) SocketShutdown(server.socket);
            break;
        case GcConnEvent::kClosed:
            server.session->OnClosed();
            // Keeps the session until the game has handled the events that OnClosed posted.
            EvtPost(EvtGetContext(), server.id, uint32_t(GcConnEvent::kDestroyed), nullptr, 0);
            break;
        case GcConnEvent::kDestroyed: Destroy(&server); break;
        default: break;
    }
}

template <class Record>
Record Read(const EvtMessage& message) {
    EdCheck(message.size == sizeof(Record));
    Record record;
    memcpy(&record, message.Data(), sizeof record);
    return record;
}

void OnEvent(const EvtInfo& info, const void* data) {
    auto& message = *static_cast<const EvtMessage*>(data);
    auto event = GcConnEvent(message.id);
    if (event < GcConnEvent::kFailed || event > GcConnEvent::kLookedUp) return;
    if (event == GcConnEvent::kFailed) {
        if (Read<GcServerKind>(message) == GcServerKind::kLogin)
            GcAuthOnConnectFailed();
        else
            GcGameOnConnectFailed();
    } else if (event == GcConnEvent::kConnected) {
        OnConnected(Read<GcConnected>(message));
    } else if (Server* server = s_servers.Find(message.tag)) {
        OnServerEvent(*server, event, {static_cast<const uint8_t*>(message.Data()), message.size});
    }
    *info.stop = true;
    GcRunTransactions();  // a request may have waited for this event
}

}  // namespace

void GcNetworkStart(uint32_t port, const GcOptions& options) {
    s_flushList = MsgFlushListCreate(kFlushDelayMs);
    GcPortalLoad(options);
    GcAuthRegister();
    GameMsgRegisterTables();
    GcGameRegister();
    GcMotdOpenFile();
    GcConnInit(EvtGetContext(), port, options.absoluteNames);
    EvtHandlerAdd(EvtType::kMessage, OnEvent, kPriorityAboveGameHandlers);
    GcConnSelectAuth();
}

void GcNetworkShutdown() {
    EvtHandlerRemove(EvtType::kMessage, OnEvent);
    GcDiscardTransactions();
    MsgFlushListRun(s_flushList, true);  // sends everything that is waiting
    GcConnShutdown();
    GcPortalStartCleanup();
    while (Server* server = s_servers.First()) Destroy(server);
    GcConnReleaseAll();       // also releases connections whose first event won't be handled any more
    GcGameOnConnectFailed();  // ends an attempt whose failure won't be reported any more
    GcConnWaitAll();
    MsgChannelUnregister(kLoginChannel);
    MsgChannelUnregister(kGameChannel);
    GcMotdCloseFile();
    GcPortalUnload();
    MsgFlushListDestroy(std::exchange(s_flushList, nullptr));
}

void GcFlushSends() {
    if (!s_flushList) return;
    if (MsgFlushListTimeLeft(s_flushList) <= 0) MsgFlushListRun(s_flushList);
}

void GcAttachToFlushList(MsgConn* conn) {
    constexpr uint32_t kWindowMs = 3000, kMostFlushes = 12;
    MsgConnSetDelay(conn, false);  // GcFlushSends collects the messages, so the system needn't
    MsgConnSetFlushList(conn, s_flushList);
    MsgConnSetFlushLimit(conn, kWindowMs, kMostFlushes);
}

void GcPostEvent(GcPosted id, const void* data, uint32_t size) {
    EvtPost(EvtGetContext(), 0, uint32_t(id), data, size);
}
