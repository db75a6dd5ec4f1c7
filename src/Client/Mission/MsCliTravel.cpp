// Travelling from one game server to the next.

#include "Base/rtl/Log.h"
#include "Client/Mission/MsCliContext.h"
#include "Client/Posted.h"
#include "Engine/Map/Map.h"
#include "Settings/Pref.h"

namespace {

constexpr uint32_t kNoSuchPlace = 20;  // a result of the login server
constexpr uint32_t kAnyLanguage = uint32_t(-1);

bool IsField(uint32_t map) { return MapTypeIsField(ConstMissionGet(map).type); }

void Request(const MsTicketRequest& request) {
    MsCliContext& context = MsCliState::Get();
    context.visit.travel.waitsForTicket = true;
    context.request = request;
    // Despite its name, GcGameServerTicketAgain doesn't repeat anything.
    if (request.shape == MsTicketRequest::kWithoutMap) return GcGameServerTicketAgain();
    GcTicketRequest ticket = request.ticket;
    ticket.character = context.visit.characterName;
    ticket.characterId = context.characterKey;
    GcGameServerTicket(ticket);
}

void JoinGame() {
    EdCheck(!MsCliVisit().travel.hasJoined);
    MsCliVisit().travel.hasJoined = true;
    g_msCliCallbacks.AcctCliGameBegin();
    g_msCliCallbacks.GuCliClearOwnGuild();
    MsCliManCollectAllSkillImageIds();
}

void LeaveGame() {
    if (!MsCliHasJoinedGame()) return;
    MsCliManStop();
    MsCliStopWritingReconnectRecord();
    MsCliVisit() = {};
    ServiceResetMapState();
}

void OnTicket(const GcTicket& ticket) {
    MsCliContext& context = MsCliState::Get();
    MsTravel& travel = context.visit.travel;
    travel.waitsForTicket = false;
    // The ticket may have arrived just before the player cancelled the journey, or after a server began another one.
    const bool isOutdated = std::exchange(travel.hasCancelledTicket, false) || travel.waitsForConnection;
    const MsTicketRequest request = context.request;
    const bool hadDestination = request.shape == MsTicketRequest::kToSomebody || request.ticket.mapId;
    uint32_t result = isOutdated ? uint32_t(kGcCancelled) : ticket.result;
    if (result == 0 && ticket.mapId >= kConstMaps) {
        LogPrintf(kLogProblem, "The login server's ticket is for map %u, which there isn't", ticket.mapId);
        result = kGcUnreachable;
    }
    if (result == 0)
        MsCliConnect({.value = ticket.connectionValue,
                      .map = ticket.mapId,
                      .isField = IsField(ticket.mapId),
                      .address = ticket.address,
                      .key = ticket.key,
                      .isReturning = request.isReturning});
    else if (result == kNoSuchPlace && hadDestination)
        MsCliRedirect(kRequestKindHome, 0);  // has no destination, so it isn't tried twice
    else if (result != kGcCancelled)         // the player knows about a cancelled journey
        FrameBroadcast(kMsTravelEnded, {result, ticket.address, ticket.district});
}

void OnConnected(const GcGameConnection& connection) {
    MsTravel& travel = MsCliVisit().travel;
    travel.waitsForConnection = travel.hasCancelledConnection = false;
    if (connection.result == 0) JoinGame();
    FrameBroadcast(kMsTravelEnded, {connection.result, connection.address, 0});
    if (const auto transfer = std::exchange(travel.deferred, {})) return MsCliConnect(*transfer);
    travel.hasAnswer = connection.result == 0;
    MsCliSendReady();
}

// The reset comes last, because listeners to kMsGameLost still need the reconnect record, and check whether a journey
// is pending.
void OnGameLost(uint32_t reason) {
    MsTravel& travel = MsCliVisit().travel;
    travel.hasAnswer = true;
    if (reason == kGcConnectionLost && travel.keepsRecord)
        MsCliWriteReconnectRecord();
    else
        MsCliDeleteReconnectRecord();
    MsCliStopWritingReconnectRecord();
    FrameBroadcast(kMsGameLost, reason);
    const MsTravel last = travel;
    LeaveGame();
    // The journey to the next server goes on. hasCancelledConnection isn't kept: it only spares a second cancellation.
    travel.waitsForTicket = last.waitsForTicket;
    travel.hasCancelledTicket = last.hasCancelledTicket;
    travel.waitsForConnection = last.waitsForConnection;
}

void OnPosted(const EvtInfo&, const void* data) {
    switch (const Posted posted(data); posted.Kind()) {
        case GcPosted::kTicket: return OnTicket(posted.As<GcTicket>());
        case GcPosted::kGameConnected: return OnConnected(posted.As<GcGameConnection>());
        case GcPosted::kGameLost: return OnGameLost(posted.As<uint32_t>());
        default: return;
    }
}

void OnTransfer(std::span<const uint8_t, 24> address, uint32_t value, uint32_t region, uint32_t map, uint32_t isField,
                uint32_t key) {
    MsConnection transfer = {.value = value, .map = map, .isField = isField, .key = key};
    std::memcpy(&transfer.address, address.data(), sizeof transfer.address);
    GcSetCurrentRegion(int8_t(region));
    if (MsTravel& travel = MsCliVisit().travel; travel.waitsForConnection)
        travel.deferred = transfer;
    else
        MsCliConnect(transfer);
}

void OnSentAway(uint32_t map) {
    const uint32_t kind = MsCliRequestKindForMap(map, IsField(map));
    if (kind == kRequestKindNone) return LogPrintf(kLogProblem, "OnErrorRedirect: ms%d mp%d", map, IsField(map));
    MsCliRedirect(kind, map);
}

void CancelOnce(bool waits, bool& hasCancelled, GcRequest request) {
    if (waits && !std::exchange(hasCancelled, true)) GcCancelPending(request);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<400, OnSentAway, MapId>,
    R<419, OnTransfer, FixedBytes<24>, U32, U8, MapId, U8, U32>,
};

}  // namespace

void MsCliTravelRegister() { GameMsgJoin(MissionSends::kRows, kReceives); }

void MsCliStart() { EvtHandlerAdd(EvtType::kMessage, OnPosted); }

void MsCliStop() {
    EvtHandlerRemove(EvtType::kMessage, OnPosted);
    LeaveGame();
    MsCliDeleteReconnectRecord();
}

uint32_t MsCliRequestKindForMap(uint32_t map, bool isField) {
    constexpr uint8_t kNo = kRequestKindNone;
    struct Kinds {
        uint8_t town, field;
    };
    // By MapType. The login server defines the kinds of requests.
    constexpr Kinds kByType[kMapTypes] = {
        {5, 6},    {5, 6},     {kNo, 1},   {kNo, 10}, {2, kNo},   // 0 to 4
        {3, 4},    {5, 6},     {5, 6},     {3, 4},    {3, 4},     // 5 to 9
        {3, kNo},  {3, 4},     {7, 8},     {0, kNo},  {kNo, 1},   // 10 to 14
        {5, kNo},  {kNo, 6},   {kNo, kNo}, {kNo, 1},  {15, kNo},  // 15 to 19
        {kNo, 16}, {kNo, kNo},                                    // 20 and 21
    };
    const Kinds kinds = kByType[ConstMissionGet(map).type];
    return isField ? kinds.field : kinds.town;
}

void MsCliRedirect(uint32_t kind, uint32_t map, int32_t region, uint32_t district, uint32_t language) {
    constexpr uint32_t kKindMask = 0x1F;  // the higher bits may contain flags
    if ((kind & kKindMask) >= kRequestKindNone) {
        LogPrintf(kLogProblem, "RedirectMission: %d %08x", map, kind);
        EdAssert("no way leads to this map");
    }
    Request({MsTicketRequest::kToMap,
             {.kind = int32_t(kind), .mapId = map, .district = district, .region = region, .language = language}});
}

void MsCliRequestTravel(uint32_t kind, const GcId& target) {
    Request({MsTicketRequest::kToSomebody, {.kind = int32_t(kind), .target = target, .language = kAnyLanguage}});
}

void MsCliRequestReturn(bool isReturning) { Request({MsTicketRequest::kWithoutMap, {}, isReturning}); }

void MsCliRetryRequest() {
    if (const MsTicketRequest last = MsCliState::Get().request; last.shape != MsTicketRequest::kNone) Request(last);
}

void MsCliConnect(const MsConnection& connection, bool isNewJourney) {
    PrefsSavePending(PrefScope::kCharacter);  // while the old server still accepts the preferences
    // A town can share its map with the field outside.
    const bool isSameMap = connection.isField == 1 && MsCliGetInstanceType() == kInstanceTown && MapIsLoaded() &&
                           uint32_t(MapGetMissionId()) == connection.map;
    // The loading screen withdraws all downloads. Without this call, that would look as if the fetch had succeeded.
    MsCliManCancel();
    FrameBroadcast(kMsConnecting, {connection.map, isSameMap, isNewJourney});
    MsCliState::Get().connection = connection;
    MsCliVisit().travel.waitsForConnection = true;
    MsCliVisit().travel.isWayBack = !isNewJourney;
    EvtSetMapId(connection.map);
    GcGameConnectRequest({.connectionValue = connection.value,
                          .mapId = connection.map,
                          .address = connection.address,
                          .key = connection.key,
                          .guildValue = g_msCliCallbacks.GuCliGetHallValue(),
                          .isReturning = connection.isReturning});
}

void MsCliSendReady() {
    const MsTravel& travel = MsCliVisit().travel;
    if (!travel.hasAnswer || !travel.hasEntered) return;
    if (travel.isCreatingCharacter) return MsMsgSend<kMsSendReadyWithoutMap>();
    // The languages in which the servers have texts and speech, as bits. For the others, the client asks for English.
    constexpr uint32_t kWithTexts = 0b111'0111'1111, kWithSpeech = 0b000'1011'1111;
    auto choose = [](PrefValue preference, uint32_t offered) {
        const uint32_t language = PrefGetValue(preference);
        const bool isOffered = language < 32 && offered >> language & 1;
        return isOffered ? language : 0;
    };
    MsMsgSend<kMsSendReady>(choose(kPrefLanguage, kWithTexts), choose(kPrefLanguageAudio, kWithSpeech));
}

bool MsCliIsTravelPending() { return MsCliVisit().travel.waitsForTicket || MsCliVisit().travel.waitsForConnection; }

void MsCliCancelTravel() {
    MsTravel& travel = MsCliVisit().travel;
    CancelOnce(travel.waitsForTicket, travel.hasCancelledTicket, GcRequest::kTicket);
    CancelOnce(travel.waitsForConnection, travel.hasCancelledConnection, GcRequest::kGameConnection);
}

void MsCliCancelConnect() {
    PrefsSavePending(PrefScope::kCharacter);
    MsTravel& travel = MsCliVisit().travel;
    CancelOnce(travel.waitsForConnection, travel.hasCancelledConnection, GcRequest::kGameConnection);
    GcGameDisconnect();
}

SocketAddress MsCliGetServerAddress() { return MsCliState::Get().connection.address; }
