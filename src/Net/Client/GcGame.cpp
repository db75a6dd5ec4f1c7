#include "Net/Client/GcGame.h"

#include <algorithm>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Product.h"
#include "Engine/Event/Evt.h"
#include "Engine/Graphics/GrPerf.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcSession.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Client/GcTravel.h"

namespace {

constexpr float kLeaveSeconds = 4;  // the client closes the connection itself if the server hasn't done so by then
constexpr float kSilentSeconds = 50, kSecondLookSeconds = 10;
constexpr uint32_t kLongestLatencyMs = 5000;
constexpr uint32_t kUsualFrameMs = 40;

// The request that the connection was made for. It stays set until the connection is gone; the next request waits until
// then.
uint32_t s_request = 0;
uint32_t s_endReason = 0;  // why the connection has failed or ended
bool s_isEstablished = false;
bool s_isLeaving = false;
bool s_hasCloseTimer = false;  // for CloseSockets
bool s_isTimeoutEnabled = false;
std::array<uint32_t, 10> s_latencies;  // in ms, the newest first; 0: none

// Only the first reason counts.
void SetEndReason(uint32_t reason) {
    if (s_endReason == 0) s_endReason = reason;
}

void CloseSockets(const EvtInfo&, const void*) {
    s_hasCloseTimer = false;
    GcConnCloseKind(GcServerKind::kGame);
}

void GiveUp(const EvtInfo&, const void*) {
    s_isTimeoutEnabled = false;
    SetEndReason(kGcConnectionLost);
    GcConnCloseKind(GcServerKind::kGame);
}

// Waits a little longer before giving up. If the game itself had stopped for a while, the server's messages are only
// now about to be read.
void OnSilence(const EvtInfo&, const void*) { EvtTimerAdd(GiveUp, 0, kSecondLookSeconds); }

class GameSession final : public GcSession {
public:
    ~GameSession() override;
    bool OnData(std::span<const uint8_t> data) override {
        if (s_isTimeoutEnabled) GcGameSetTimeoutEnabled(true);  // restarts the time limit
        MsgConn* conn = GcGetGameConn();
        return conn && MsgConnReceive(conn, data);
    }
    void OnClosed() override {
        SetEndReason(kGcConnectionLost);
        if (s_isEstablished) GcPostEvent(GcPosted::kGameLost, s_endReason);
    }
};

GameSession::~GameSession() {
    if (MsgConn* conn = GcGetGameConn()) MsgConnDestroy(conn);
    GcSetGameConn(nullptr);
    s_request = 0;
    s_isEstablished = s_isLeaving = false;
    if (std::exchange(s_hasCloseTimer, false)) EvtTimerRemove(CloseSockets, 0);
    GcGameSetTimeoutEnabled(false);
}

bool OnConnect(UserWord, uint32_t refusal) {
    if (!GcTransactionFinish(s_request, refusal)) return false;
    GcAttachToFlushList(GcGetGameConn());
    s_isEstablished = true;
    return true;
}

struct GamePreamble {
    uint8_t bytes[2] = {0, 5};  // 5: for a game server
    uint16_t size = 12;         // the same as for a login server, though more bytes follow
    uint32_t build = BuildNumber();
    uint32_t one = 1;
    uint32_t connectionValue;
    uint32_t mapId;
    uint32_t key;
    GcId accountId;
    GcId characterId;
    uint32_t guildValue;
    uint32_t isReturning;
};
static_assert(sizeof(GamePreamble) == 64);

class GameTransaction final : public GcRecordTransaction<GcGameConnection> {
public:
    explicit GameTransaction(const GcGameConnection& connection)
        : GcRecordTransaction(GcRequest::kGameConnection, connection) {}

    bool Start() override {
        if (s_request) return false;
        s_latencies = {};
        s_endReason = 0;
        if (record.address.family != kSocketIpv4) {
            s_endReason = kGcUnreachable;
            return true;  // GetConnStatus now ends the request
        }
        s_request = sequence;
        GamePreamble preamble = {.connectionValue = record.connectionValue,
                                 .mapId = record.mapId,
                                 .key = record.key,
                                 .accountId = GcGetAccount().id,
                                 .characterId = GcGetAccount().characterId,
                                 .guildValue = record.guildValue,
                                 .isReturning = record.isReturning};
        GcConnConnectGame(record.address, ByteCursorOf(preamble));
        return true;
    }
    int32_t GetConnStatus(uint32_t&) override { return int32_t(s_endReason); }
    void Send() override {}  // nothing to send: the end of the handshake is the answer
    void ApplyAndPostResult() override {
        record.result = result;
        GcPostEvent(GcPosted::kGameConnected, record);
    }
};

bool OnEnd(uint32_t reason) {
    SetEndReason(reason);
    return false;
}

void OnFrameTimeRequest() {
    uint32_t rate = GrPerfGetCounter(kGrPerfFrames, GrPerfStatistic::kLastSecond);
    GameMsgSend<MsgTable::GameSends, 10>(rate ? 1000 / rate : kUsualFrameMs);
}

void OnLatency(uint32_t ms) {
    if (ms <= kLongestLatencyMs) {
        std::ranges::copy_backward(s_latencies.begin(), s_latencies.end() - 1, s_latencies.end());
        s_latencies[0] = ms;
    }
    GcPostEvent(GcPosted::kLatency, nullptr, 0);  // also for a latency that is left out
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<10, [](uint32_t sequence, uint32_t result) { GcTransactionFinish(sequence, result); }, U32, U32>,
    R<11, OnEnd, U32>,
    R<12, OnFrameTimeRequest>,
    R<13, OnLatency, U32>,
    R<14, GcNotifyChatResult, U32, U32, Str<256>, Str<256>>,
};

}  // namespace

void GcGameRegister() { MsgChannelRegister(kGameChannel, GameSends::kRows, kReceives); }

std::unique_ptr<GcSession> GcGameOpen(const GcConnected& connected, ExeSocket* socket) {
    // If there is a reason already, the attempt was given up while it was being made.
    if (s_endReason == 0) GcSetGameConn(MsgConnOpen(socket, kGameChannel, OnConnect, connected.seed));
    if (!GcGetGameConn() && socket) SocketShutdown(socket);
    GcGameSetTimeoutEnabled(true);
    return std::make_unique<GameSession>();
}

void GcGameSetTimeoutEnabled(bool isEnabled) {
    if (s_isTimeoutEnabled)
        for (EvtHandler timer : {OnSilence, GiveUp}) EvtTimerRemove(timer, 0);
    // Without a connection, no time limit may start: it would end the next connection.
    s_isTimeoutEnabled = isEnabled && GcGetGameConn();
    if (s_isTimeoutEnabled) EvtTimerAdd(OnSilence, 0, kSilentSeconds);
}

void GcGameOnConnectFailed() {
    SetEndReason(kGcUnreachable);
    s_request = 0;
}

void GcGameConnectRequest(const GcGameConnection& connection) {
    GcCancelTransactions(kGcTravelRequests);
    GcGameDisconnect();
    new GameTransaction(connection);
    GcRunTransactions();
}

void GcGameDisconnect() {
    SetEndReason(kGcCancelled);
    if (s_isEstablished && !std::exchange(s_isLeaving, true)) {
        GameMsgSend<GameSends, 8>();
        MsgConnFlushPending(GcGetGameConn());
    }
    if (!GcGetGameConn())
        GcConnCloseKind(GcServerKind::kGame);  // gives up an attempt, if there is one
    else if (!std::exchange(s_hasCloseTimer, true))
        EvtTimerAdd(CloseSockets, 0, kLeaveSeconds);
}

GcLatency GcGetLatency() {
    uint32_t count = 0, sum = 0;
    for (uint32_t latency : s_latencies) {
        if (latency == 0) break;
        sum += latency;
        ++count;
    }
    return {.newest = s_latencies[0], .average = count ? sum / count : 0};
}
