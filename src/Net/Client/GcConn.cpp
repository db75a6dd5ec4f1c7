#include "Net/Client/GcConn.h"

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/DnsName.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Random.h"
#include "Engine/Event/Evt.h"
#include "Net/Client/GcLocal.h"
#include "Net/Client/GcLogin.h"
#include "Net/Msg/MsgEntropy.h"
#include "Platform/ExeIo.h"

namespace {

// An attempt to connect, and then the connection. It is deleted when the socket thread and the game thread have both
// released it.
struct Conn {
    HashNode<Conn> node;
    uint32_t id;
    GcServerKind kind;
    SocketAddress address;
    std::vector<uint8_t> preamble;
    uint32_t retriesLeft;
    uint32_t attempt = 0;         // the attempt's id for SocketKick
    ExeSocket* socket = nullptr;  // null until the connection is made
    bool isOpen = true;           // the socket thread still needs this object
    bool isAnnounced = false;     // kConnected was posted, and the game thread hasn't released this object yet
};

constexpr uint32_t kLoginRetries = 1, kGameRetries = 2;

// The first bytes that the client sends to a login server.
struct LoginPreamble {
    uint8_t bytes[2] = {0, 4};  // 4: for a login server
    uint16_t size = 12;         // how many bytes follow
    uint32_t build = BuildNumber();
    uint32_t values[2] = {1, 4};  // always the same
};
static_assert(sizeof(LoginPreamble) == 16);

OsCriticalSection s_lock;  // guards everything below
Hash<Conn, &Conn::node, &Conn::id> s_conns;
EvtContext* s_context = nullptr;  // the game's; null while the network is off
uint32_t s_port;
uint32_t s_nameFlags;
RandomPm s_random;
std::vector<SocketAddress> s_authServers;
SocketAddress s_preferred;  // the login server that answered last
Conn* s_auth = nullptr;
bool s_isLookingUp = false;

bool Post(GcConnEvent event, uint32_t tag = 0, const void* data = nullptr, uint32_t size = 0) {
    return s_context && EvtPost(s_context, tag, uint32_t(event), data, size);
}

void ReleaseIfUnused(Conn& conn) {
    if (conn.isOpen || conn.isAnnounced) return;
    if (conn.socket) SocketDestroy(conn.socket);
    s_conns.Remove(&conn);
    delete &conn;
}

bool OnSocket(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner);

void StartSocket(Conn& conn) {
    SocketConnect(conn.attempt, conn.address, OnSocket, conn.id, conn.preamble.data(), uint32_t(conn.preamble.size()));
}

Conn& Connect(GcServerKind kind, const SocketAddress& address, std::span<const uint8_t> preamble, uint32_t retries) {
    static uint32_t s_lastId = 0;
    do ++s_lastId;
    while (s_lastId == 0 || s_conns.Find(s_lastId));
    Conn* conn = new Conn{.id = s_lastId, .kind = kind, .address = address, .retriesLeft = retries};
    conn->preamble.assign(preamble.begin(), preamble.end());
    s_conns.Insert(conn);
    StartSocket(*conn);
    return *conn;
}

void OnFailed(Conn& conn) {
    if (s_context && conn.retriesLeft) {
        --conn.retriesLeft;
        LogPrintf(kLogProblem, "Retrying %s server connection", conn.kind == GcServerKind::kLogin ? "auth" : "game");
        return StartSocket(conn);
    }
    if (s_auth == &conn) s_auth = nullptr;
    s_preferred = {};  // until the next GcConnSelectAuth
    Post(GcConnEvent::kFailed, 0, &conn.kind, sizeof conn.kind);
    conn.isOpen = false;
    ReleaseIfUnused(conn);
}

bool OnConnected(Conn& conn, ExeSocket* socket) {
    conn.socket = socket;
    GcConnected connected = {
        .kind = conn.kind, .id = conn.id, .address = conn.address, .seed = MsgEntropyMake<std::array<uint8_t, 20>>()};
    conn.isAnnounced = Post(GcConnEvent::kConnected, 0, &connected, sizeof connected);
    return conn.isAnnounced;
}

void OnClosed(Conn& conn) {
    if (s_auth == &conn) s_auth = nullptr;
    Post(GcConnEvent::kClosed, conn.id);
    conn.isOpen = false;
    ReleaseIfUnused(conn);
}

// Runs on the socket thread.
bool OnSocket(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner) {
    OsLockGuard hold(s_lock);
    const bool isFirstCall = code == SocketCode::kFailed || code == SocketCode::kConnected;
    if (isFirstCall) owner = record->connect.user;  // the connection's id
    Conn& conn = *s_conns.Find(uint32_t(owner));
    switch (code) {
        case SocketCode::kFailed: OnFailed(conn); return false;
        case SocketCode::kConnected: return OnConnected(conn, socket);
        case SocketCode::kClosed: OnClosed(conn); return false;
        case SocketCode::kData: break;
    }
    record->data.consumed = record->data.size;
    return Post(GcConnEvent::kData, conn.id, record->data.data, record->data.size);
}

void Close(Conn& conn) {
    if (conn.socket) return SocketShutdown(conn.socket);
    conn.retriesLeft = 0;
    SocketKick(OnSocket, conn.attempt);  // makes the attempt fail
}

void ConnectAuth() {
    if (s_auth || s_authServers.empty()) return;
    size_t index = RandomNext(s_random) % s_authServers.size();  // unless one of them is preferred
    for (size_t i = 0; i < s_authServers.size(); ++i)
        if (ExeAddrCompare(s_authServers[i], s_preferred) == 0) index = i;
    LoginPreamble preamble;
    s_auth = &Connect(GcServerKind::kLogin, s_authServers[index], ByteCursorOf(preamble), kLoginRetries);
}

// Runs on the look-up thread.
void OnLookUp(UserWord, const char16_t*, uint32_t count, const SocketAddress* addresses) {
    OsLockGuard hold(s_lock);
    s_isLookingUp = false;
    if (!s_context) return;
    s_authServers.assign(addresses, addresses + count);
    ConnectAuth();
    Post(GcConnEvent::kLookedUp);
}

void LookUpAuth() {
    if (s_isLookingUp) return;
    s_isLookingUp = true;
    char16_t host[128];
    constexpr uint32_t kDomain = 0, kNumber = 1, kSubNumber = 1;  // one name has the addresses of all login servers
    DnsNameBuild(kDomain, u"Auth", kNumber, kSubNumber, host, std::size(host), s_nameFlags);
    uint32_t unusedId;  // GcConnShutdown cancels by the callback
    ExeAddrLookup(unusedId, OnLookUp, host, s_port, 0);
}

bool IsAllReleased() {
    OsLockGuard hold(s_lock);
    return !s_isLookingUp && s_conns.IsEmpty();
}

}  // namespace

void GcSetAuthServer(const SocketAddress& address) {
    OsLockGuard hold(s_lock);
    s_authServers = {address};
}

void GcConnInit(EvtContext* context, uint32_t port, bool absoluteNames) {
    OsLockGuard hold(s_lock);
    s_context = context;
    s_port = port;
    s_nameFlags = absoluteNames ? uint32_t(kDnsNameAbsolute) : 0;
    RandomSeed(s_random, MsgEntropyMake<uint32_t>());
}

void GcConnShutdown() {
    ExeAddrLookupCancel(OnLookUp, 0);
    OsLockGuard hold(s_lock);
    s_context = nullptr;
    s_authServers.clear();
    for (Conn* conn : s_conns) Close(*conn);
}

void GcConnWaitAll() {
    EdCheck(!s_context);
    while (!IsAllReleased()) ExeSleep(10);
}

// A replay doesn't connect to any server: its recording has what the servers sent.
void GcConnSelectAuth() {
    if (EvtIsPlayback()) return;
    SocketAddress remembered = GcRememberedLoginServer();
    OsLockGuard hold(s_lock);
    s_preferred = remembered;
    if (s_authServers.empty())
        LookUpAuth();
    else
        ConnectAuth();
}

bool GcConnIsCurrentAuth(uint32_t id) {
    OsLockGuard hold(s_lock);
    return EvtIsPlayback() || (s_auth && s_auth->id == id);
}

int32_t GcConnLoginStatus() {
    OsLockGuard hold(s_lock);
    if (EvtIsPlayback() || s_isLookingUp) return -1;
    for (Conn* conn : s_conns)  // a closed connection counts until it is released
        if (conn->kind == GcServerKind::kLogin) return -1;
    return int32_t(s_authServers.empty() ? kGcNoLoginServer : kGcLoginServerUnreachable);
}

void GcConnConnectGame(const SocketAddress& address, std::span<const uint8_t> preamble) {
    if (EvtIsPlayback()) return;
    OsLockGuard hold(s_lock);
    SocketAddress server = address;
    SocketHtons(uint16_t(s_port), server);
    Connect(GcServerKind::kGame, server, preamble, kGameRetries);
}

void GcConnCloseKind(GcServerKind kind) {
    OsLockGuard hold(s_lock);
    for (Conn* conn : s_conns)
        if (conn->kind == kind) Close(*conn);
    if (kind == GcServerKind::kLogin) s_auth = nullptr;
}

ExeSocket* GcConnGetSocket(uint32_t id) {
    OsLockGuard hold(s_lock);
    Conn* conn = s_conns.Find(id);
    return conn ? conn->socket : nullptr;
}

void GcConnRelease(uint32_t id) {
    OsLockGuard hold(s_lock);
    Conn* conn = s_conns.Find(id);
    if (!conn) return;  // connections of a replay aren't in the list
    conn->isAnnounced = false;
    ReleaseIfUnused(*conn);
}

void GcConnReleaseAll() {
    OsLockGuard hold(s_lock);
    for (Conn* conn : s_conns) {
        conn->isAnnounced = false;
        ReleaseIfUnused(*conn);  // the loop allows the current element to be removed
    }
}
