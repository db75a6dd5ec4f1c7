#include "Net/File/FcSrv.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "Base/rtl/DnsName.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Engine/Archive/Profile.h"
#include "Net/File/FcDep.h"
#include "Net/File/FcServer.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeTimer.h"

namespace {

constexpr uint32_t kPort = ProductPort(), kOtherPort = 80;  // kOtherPort is for networks that block kPort
constexpr uint32_t kSettingsFile = 1;
constexpr uint32_t kPortSaveTicks = 17;  // about 5 s

constexpr int32_t kTickMs = 300;
constexpr uint32_t kLookUpMs = 30000;      // between two rounds of look-ups
constexpr uint32_t kListAttemptMs = 5000;  // between two attempts in the same list
constexpr uint32_t kKeepAliveMs = 300000;
// We close the connection to a server that is silent for this long.
constexpr uint32_t kIdleSilenceMs = 360000;
constexpr uint32_t kBusySilenceMs = 30000;

constexpr uint32_t kMaxConnecting = 5;
constexpr uint32_t kMaxSocketsPerList = 2;
constexpr uint32_t kSocketBuffer = 65535;

// The first 5 bytes have a form of their own. After them comes a message of type 0, with its header.
constexpr uint8_t kGreeting[] = {1, 0, 0, 0, 0, kFcFirstSequence, 0, 16, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
// The client needs nothing from kNotice and kOtherNotice.
enum MessageType : uint8_t { kNotice = 1, kState = 2, kFile = 5, kFileData = 6, kOtherNotice = 9, kCancelReply = 15 };

// One of the host names "File1" to "File12". Its servers join `list`.
struct Host {
    uint32_t list;
    bool isFound = false;
    bool isLookingUp = false;
};

// Everything that lasts from FcSrvStart to FcSrvStop.
struct Run {
    ~Run() {
        for (FcServerList& list : lists)
            while (FcServer* server = list.First()) delete server;
    }

    uint32_t flags = 0;
    ExeTimer* timer = nullptr;
    bool isStopping = false;

    Host hosts[12] = {{0}, {1}, {2}, {0}, {0}, {0}, {2}, {2}, {2}, {1}, {1}, {1}};
    uint32_t lastLookUp = 0;
    FcServerLists lists = {};
    FcServer* current = nullptr;
    uint32_t portSaveTicks = 0;  // how many ticks until the new port is saved; 0: there is none to save

    FcDownload download;  // file id 0: no file is being received
    uint64_t totalReceived = 0;
    bool isBusy = false;
    bool sparesLine = false;
};

// Guarded by s_lock.
OsCriticalSection s_lock;
std::unique_ptr<Run> s_run;  // null while stopped
uint32_t s_port = kPort;
bool s_portHasWorked = false;     // in this run
uint32_t s_connection = 0;        // the number of the latest connection
bool s_hasServerChanged = false;  // the current server has changed, but FcServerChanged hasn't been called yet

// Holds the lock. The destructor releases it, and then reports a change of the current server.
class Entry {
public:
    ~Entry() {
        bool hasChanged = std::exchange(s_hasServerChanged, false);
        m_hold.Leave();
        if (hasChanged) FcServerChanged();
    }
    void Leave() { m_hold.Leave(); }
    void Enter() { m_hold.Enter(); }

private:
    OsLockGuard m_hold{s_lock};
};

// Which server to use.

// Stops using a server. Its socket may still be open.
void Drop(FcServer& server) {
    server.lastAttempt = ExeTimeMs();  // so that other servers are tried first
    server.latency.reset();
    server.connection->isClosing = true;
    if (s_run->current != &server) return;
    s_run->current = nullptr;
    s_run->download = FcDownload();
    s_hasServerChanged = true;
}

void Close(FcServer& server) {
    if (!server.connection || server.connection->isClosing) return;
    Drop(server);
    SocketShutdown(server.connection->socket);
}

void SwitchToBetterServer() {
    FcServer* best = s_run->isStopping ? nullptr : FcServerFindBetter(s_run->lists, s_run->current, ExeTimeMs());
    if (!best) return;
    for (FcServerList& list : s_run->lists)
        for (FcServer* server : list)
            if (server != best) Close(*server);
    s_run->current = best;
    ++s_connection;
    s_hasServerChanged = true;
    best->connection->lastReceived = best->connection->lastActive = ExeTimeMs();  // earlier silence doesn't count
    best->connection->SetMode(s_run->sparesLine);
    uint32_t port = ExeAddrGetPort(best->address);
    s_portHasWorked = true;
    if (port == s_port) return;
    s_port = port;
    if (s_run->portSaveTicks == 0) s_run->portSaveTicks = kPortSaveTicks;
}

// Finding servers.

bool OnSocket(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner);

// Alternates between the port that worked last and kOtherPort. If the player's settings name a third port, the client
// stays with that port once it has worked in this run.
uint32_t NextPort(const FcServer& server) {
    const uint32_t port = ExeAddrGetPort(server.address);
    if (port == s_port && port != kPort && port != kOtherPort && s_portHasWorked) return port;
    if (port != kOtherPort) return kOtherPort;
    return s_port == kOtherPort ? kPort : s_port;
}

void TryList(FcServerList& list) {
    if (s_run->current || s_run->isStopping) return;
    uint32_t now = ExeTimeMs();
    uint32_t attempts = 0, sockets = 0;
    for (FcServerList& each : s_run->lists)
        for (FcServer* server : each)
            if (server->isConnecting) ++attempts;
    for (FcServer* server : list) {
        if (server->isConnecting || server->connection) ++sockets;
        if (now - server->lastAttempt < kListAttemptMs) return;
    }
    if (attempts >= kMaxConnecting || sockets >= kMaxSocketsPerList) return;

    for (FcServer* server : list) {
        if (server->isConnecting || server->connection || now - server->lastAttempt < kFcRetryMs) continue;
        list.InsertLast(server);  // next time, the other servers come first
        server->lastAttempt = now;
        if (std::exchange(server->hasFailed, false)) SocketHtons(NextPort(*server), server->address);
        server->isConnecting = true;
        uint32_t id;
        SocketConnect(id, server->address, OnSocket, UserWord(server), kGreeting, sizeof kGreeting, kSocketBuffer,
                      kSocketBuffer);
        return;
    }
}

// A new server isn't in any list yet. It can be tried at once.
FcServer* FindOrCreateServer(const SocketAddress& address) {
    for (FcServerList& list : s_run->lists)
        for (FcServer* server : list)
            if (ExeAddrSameHost(server->address, address)) return server;
    return new FcServer{.link = {}, .address = address, .lastAttempt = ExeTimeMs() - kFcRetryMs - 1};
}

void OnLookUp(UserWord user, const char16_t*, uint32_t count, const SocketAddress* addresses) {
    Entry entry;
    Host& host = s_run->hosts[user];
    for (const SocketAddress& address : std::span(addresses, count)) {
        FcServer* server = FindOrCreateServer(address);
        server->list = host.list;
        s_run->lists[host.list].InsertLast(server);
    }
    host.isLookingUp = false;
    host.isFound = count > 0;
    if (host.isFound) TryList(s_run->lists[host.list]);
}

void LookUpHosts() {
    s_run->lastLookUp = ExeTimeMs();
    Array<uint32_t> missing;
    for (uint32_t i = 0; i < std::size(s_run->hosts); ++i)
        if (!s_run->hosts[i].isFound) missing.Add(i);
    // Looks the hosts up in random order, so that not every player begins with the same server.
    RandomPm random;
    RandomSeed(random, ExeTimeMs());
    for (uint32_t i = 2 * missing.Count(); i--;)
        std::swap(missing[RandomNext(random) % missing.Count()], missing[RandomNext(random) % missing.Count()]);
    for (uint32_t i : missing) {
        if (std::exchange(s_run->hosts[i].isLookingUp, true)) continue;
        char16_t name[128];
        constexpr uint32_t kDomain = 0, kNoSubNumber = 1;  // names leave out a sub-number of 1
        DnsNameBuild(kDomain, u"File", i + 1, kNoSubNumber, name, std::size(name),
                     s_run->flags & kFcAbsoluteNames ? uint32_t(kDnsNameAbsolute) : 0);
        uint32_t id;
        ExeAddrLookup(id, OnLookUp, name, s_port, i);
    }
}

// Receiving.

bool OnState(FcServer& server, ByteCursor body) {
    struct {
        uint32_t unused;
        uint32_t dependencyListId;
        uint32_t clientProgramId;
        uint32_t unused2[3];
        uint32_t preferredProgramId;  // replaces clientProgramId; 0: none
    } state;
    if (!ByteCursorTake(body, state)) return false;
    const uint32_t list = state.dependencyListId;
    const uint32_t program = state.preferredProgramId ? state.preferredProgramId : state.clientProgramId;
    if (list && !FcVersionHasServedIds({list, kFcDependencyList})) return false;
    if (program && !FcVersionHasServedIds({program, kFcClientProgram})) return false;
    server.connection->dependencyListId = list;
    server.connection->clientProgramId = program;
    server.latency = ExeTimeMs() - server.lastAttempt;
    SwitchToBetterServer();
    return true;
}

bool OnFileData(FcConnection& connection, ByteCursor body, Entry& entry) {
    FcDownload& download = s_run->download;
    if (download.fileId == 0 || !download.Add(body)) return false;
    s_run->totalReceived += body.size();
    connection.AddUnconfirmed(uint32_t(body.size()));
    if (download.IsComplete()) {
        FcDownload whole = std::exchange(download, FcDownload());
        uint32_t number = s_connection;
        entry.Leave();
        bool isWanted = FcFileReceived(number, std::move(whole));
        entry.Enter();
        if (!isWanted) return false;
    }
    // After the last file, FcFileReceived has cleared isBusy.
    const bool hasAllFiles = !s_run->isBusy && !download.fileId;
    connection.ConfirmIfNeeded(hasAllFiles);
    return true;
}

bool OnCancelReply(ByteCursor body, Entry& entry) {
    uint32_t fileId;
    if (!ByteCursorTake(body, fileId)) return false;
    uint32_t number = s_connection;
    entry.Leave();
    FcCancelReply(number, fileId);
    entry.Enter();
    return true;
}

bool OnMessage(FcServer& server, const FcMessage& message, Entry& entry) {
    if (message.type == kNotice) return message.body.size() >= 4;  // checked, but not read
    if (message.type == kState) return OnState(server, message.body);
    if (s_run->current != &server) return false;
    switch (message.type) {
        case kFile: return s_run->download.fileId == 0 && s_run->download.Start(message.body);
        case kFileData: return OnFileData(*server.connection, message.body, entry);
        case kOtherNotice: return true;
        case kCancelReply: return OnCancelReply(message.body, entry);
        default: return false;
    }
}

// Returns false if the server breaks the protocol.
bool OnData(FcServer& server, ByteCursor& data, Entry& entry) {
    FcConnection& connection = *server.connection;
    connection.lastReceived = connection.lastActive = ExeTimeMs();
    FcMessage message;
    while (!connection.isClosing) {
        switch (connection.stream.Next(data, message)) {
            case FcStream::Event::kNeedsMore: return true;
            case FcStream::Event::kBroken:
                LogPrintf(kLogProblem, "File server: no message begins like this");
                return false;
            case FcStream::Event::kSequenceAnswered: connection.AdjustWindow(); break;
            case FcStream::Event::kMessage:
                if (OnMessage(server, message, entry)) break;
                LogPrintf(kLogProblem, "File server: message %u refused (%u bytes)", message.type,
                          uint32_t(message.body.size()));
                return false;
        }
    }
    return true;
}

bool OnSocket(ExeSocket* socket, SocketCode code, SocketRecord* record, UserWord& owner) {
    Entry entry;
    // The record of a connection attempt names the server. A socket that is open keeps it in `owner`.
    if (code == SocketCode::kConnected) owner = record->connect.user;
    const UserWord user = code == SocketCode::kFailed ? record->connect.user : owner;
    auto& server = *reinterpret_cast<FcServer*>(user);
    switch (code) {
        case SocketCode::kConnected:
            server.isConnecting = false;
            server.connection = std::make_unique<FcConnection>(socket);
            return !s_run->isStopping;
        case SocketCode::kData: {
            ByteCursor data = {record->data.data, record->data.size};
            bool isGood = OnData(server, data, entry);
            record->data.consumed = record->data.size - uint32_t(data.size());
            if (isGood) return true;
            Close(server);
            SwitchToBetterServer();
            return false;
        }
        case SocketCode::kFailed:
            server.isConnecting = false;
            server.hasFailed = true;
            break;
        case SocketCode::kClosed:
            server.hasFailed = !server.latency && !server.connection->isClosing;  // closed by the server, before use
            Drop(server);
            server.connection.reset();
            SocketDestroy(socket);
            break;
    }
    TryList(s_run->lists[server.list]);
    SwitchToBetterServer();
    return true;
}

// Regular work: saving the port, finding a server, and keeping the connection alive.

void SavePort() {
    HProfile profile = ProfileCreate();
    ProfileSetUInt(profile, u"File", u"ClientPort", s_port);
    ProfileSaveFile(profile, FileIdToName(kSettingsFile));
    HandleClose(profile);
}

uint32_t LoadPort() {
    HProfile profile = ProfileCreate();
    ProfileAddFile(profile, FileIdToName(kSettingsFile));
    uint32_t port = ProfileGetUInt(profile, u"File", u"ClientPort", kPort);
    HandleClose(profile);
    return port > 0 && port < 65536 ? port : kPort;
}

int32_t OnTimer(UserWord) {
    Entry entry;
    uint32_t now = ExeTimeMs();
    if (s_run->portSaveTicks && --s_run->portSaveTicks == 0) SavePort();
    if (!s_run->current) {
        if (now - s_run->lastLookUp >= kLookUpMs) LookUpHosts();
        for (FcServerList& list : s_run->lists) TryList(list);
        SwitchToBetterServer();
        return kTickMs;
    }
    FcConnection& connection = *s_run->current->connection;
    if (now - connection.lastActive >= kKeepAliveMs) connection.SendKeepAlive();
    const uint32_t maxSilenceMs = s_run->isBusy ? kBusySilenceMs : kIdleSilenceMs;
    if (now - connection.lastReceived >= maxSilenceMs) {
        LogPrintf(kLogProblem, "File server: silent for too long");
        Close(*s_run->current);
        SwitchToBetterServer();
    }
    return kTickMs;
}

FcConnection* CurrentConnection() { return s_run && s_run->current ? s_run->current->connection.get() : nullptr; }

// Returns the current connection if it still has this number.
FcConnection* FindConnection(uint32_t number) { return number == s_connection ? CurrentConnection() : nullptr; }

// Whether all sockets and look-ups have ended. Until then, they still use s_run.
bool IsAllReleased() {
    OsLockGuard hold(s_lock);
    for (const Host& host : s_run->hosts)
        if (host.isLookingUp) return false;
    for (FcServerList& list : s_run->lists)
        for (FcServer* server : list)
            if (server->isConnecting || server->connection) return false;
    return true;
}

}  // namespace

void FcSrvStart(uint32_t flags, PropContext* timerContext) {
    {
        Entry entry;
        EdCheck(!s_run);
        s_run = std::make_unique<Run>();
        s_run->flags = flags;
        s_port = LoadPort();
        LookUpHosts();
    }
    ExeTimerCreate(s_run->timer, OnTimer, kTickMs, 0, timerContext);
}

void FcSrvStop() {
    if (!s_run) return;
    ExeTimerDestroy(s_run->timer, kExeTimerWait);
    {
        OsLockGuard hold(s_lock);
        s_run->isStopping = true;
        for (FcServerList& list : s_run->lists)
            for (FcServer* server : list) Close(*server);
    }
    constexpr uint32_t kAll = 0;
    SocketKick(OnSocket, kAll);
    ExeAddrLookupCancel(OnLookUp, kAll);
    while (!IsAllReleased()) ExeSleep(10);
    OsLockGuard hold(s_lock);
    s_run.reset();
}

FcSrvCurrent FcSrvGetCurrent() {
    OsLockGuard hold(s_lock);
    FcConnection* connection = CurrentConnection();
    if (!connection) return {};
    return {s_connection, connection->clientProgramId, connection->dependencyListId};
}

void FcSrvDropCurrent() {
    Entry entry;
    if (!s_run || !s_run->current) return;
    Close(*s_run->current);
    SwitchToBetterServer();
}

FcStatus FcSrvGetStatus() {
    OsLockGuard hold(s_lock);
    if (!s_run) return FcStatus::kNoServer;
    if (s_run->current) return FcStatus::kServing;
    for (FcServerList& list : s_run->lists)
        if (!list.IsEmpty()) return FcStatus::kConnecting;
    for (const Host& host : s_run->hosts)
        if (host.isLookingUp) return FcStatus::kLookingUp;
    return FcStatus::kNoServer;
}

void FcSrvSendRequests(uint32_t connection, std::span<const FcFileRequest> files) {
    OsLockGuard hold(s_lock);
    if (FcConnection* to = FindConnection(connection)) to->SendRequests(files);
}

void FcSrvSendCancelMarker(uint32_t connection) {
    OsLockGuard hold(s_lock);
    if (FcConnection* to = FindConnection(connection)) to->SendCancelMarker();
}

void FcSrvSetBusy(bool isBusy) {
    OsLockGuard hold(s_lock);
    if (!s_run) return;
    s_run->isBusy = isBusy;
    FcConnection* connection = CurrentConnection();
    // The time without requests doesn't count towards kBusySilenceMs.
    if (isBusy && connection) connection->lastReceived = connection->lastActive = ExeTimeMs();
}

void FcSrvSetMode(bool sparesLine) {
    OsLockGuard hold(s_lock);
    if (!s_run) return;
    s_run->sparesLine = sparesLine;
    if (FcConnection* connection = CurrentConnection()) connection->SetMode(sparesLine);
}

FcSrvTransfer FcSrvGetTransfer() {
    OsLockGuard hold(s_lock);
    if (!s_run) return {};
    const FcDownload& download = s_run->download;
    return {download.data.Count(), download.fileId ? download.packedSize : 0, s_run->totalReceived};
}

uint32_t FcGetClientPort() {
    OsLockGuard hold(s_lock);
    return s_port;
}
