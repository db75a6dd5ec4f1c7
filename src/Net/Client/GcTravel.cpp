#include "Net/Client/GcTravel.h"

#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcTransaction.h"

namespace {

// Whether the ticket leads to another player, wherever that player is.
bool LeadsToPlayer(int32_t kind) {
    constexpr int32_t kKindMask = 0x1F, kToPlayer = 2;  // the higher bits may contain flags
    const bool hasSignBit = kind < 0;                   // such a ticket never leads to a player
    return !hasSignBit && (kind & kKindMask) == kToPlayer;
}

void RequestTicket(int32_t kind, GcTicket ticket) {
    ticket.connectionValue = uint32_t(kind);  // if the request fails, the posted record contains the kind
    GcQueueRequest(
        GcRequest::kTicket, GcPosted::kTicket, ticket,
        [kind](auto& request) {
            const GcTicket& wanted = request.record;
            if (LeadsToPlayer(kind))
                AuthSend<37>(request.sequence, uint32_t(kind), wanted.mapId, wanted.district, uint32_t(wanted.region),
                             wanted.target);
            else
                AuthSend<41>(request.sequence, uint32_t(kind), wanted.mapId, wanted.district, uint32_t(wanted.region),
                             wanted.language);
        },
        [](auto& request) {
            GcGetAccount().currentRegion = request.record.region;
            request.changesLoginState = true;  // the account now has a current character
        });
}

void OnTicket(uint32_t sequence, uint32_t connectionValue, uint32_t mapId, const SocketAddress& address, uint32_t key) {
    auto* request = GcFindWaiting<GcTicket>(sequence);
    if (!request) return;
    request->record.connectionValue = connectionValue;
    request->record.mapId = mapId;
    request->record.address = address;
    request->record.key = key;
    GcTransactionFinish(sequence, 0);
}

using Counts = MsgTable::Repeat<11, MsgTable::U8, MsgTable::U8>;
void OnDistrictCounts(uint32_t sequence, Counts::Type counts) {
    auto* request = GcFindWaiting<GcDistrictCountsResult>(sequence);
    if (!request) return;
    for (auto [district, count] : counts) {
        request->record.total += count;
        if (district < request->record.counts.size()) request->record.counts[district] = count;
    }
    GcTransactionFinish(sequence, 0);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<9, OnTicket, U32, U32, U32, Address, U32>,
    R<26, OnDistrictCounts, U32, Counts>,
};

}  // namespace

void GcTravelRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcGameServerTicket(const GcTicketRequest& request) {
    GcCancelTransactions(kGcTravelRequests);
    GcAccount& account = GcGetAccount();
    if (*request.character) account.character = request.character;
    account.characterId = request.characterId;
    RequestTicket(request.kind, {.mapId = request.mapId,
                                 .district = request.district,
                                 .region = request.region == kGcCurrentRegion ? account.currentRegion : request.region,
                                 .language = request.language,
                                 .characterId = request.characterId,
                                 .target = request.target});
}

void GcGameServerTicketAgain() {
    constexpr int32_t kWithoutMap = 11;
    GcCancelTransactions(kGcTravelRequests);
    RequestTicket(kWithoutMap, {.region = GcGetAccount().currentRegion});
}

void GcDistrictCounts(uint32_t kind, uint32_t mapId, int32_t region) {
    GcQueueRequest(GcRequest::kDistrictCounts, GcPosted::kDistrictCounts,
                   GcDistrictCountsResult{.kind = kind, .mapId = mapId, .region = region}, [](auto& request) {
                       AuthSend<11>(request.sequence, request.record.kind, uint32_t(request.record.region),
                                    request.record.mapId);
                   });
}
