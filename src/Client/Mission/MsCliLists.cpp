// The matches to watch, and the boards of feats.

#include "Client/HasRoom.h"
#include "Client/Mission/MsCliContext.h"

namespace {

using namespace MsgTable;

constexpr uint32_t kMatchesGoodMs = 15'000, kFeatsGoodMs = 60'000;

MsMatches& Matches() { return MsCliVisit().matches; }

using Sides = Repeat<2, U8, Times<6, U8>, U16, U8, Str<48>>;
void OnMatch(uint32_t id, std::span<const uint32_t, 2> shorts, std::span<const uint32_t, 3> bytes, Sides::Type sides) {
    if (!GameMsgRequire(HasRoom(Matches().arriving))) return;
    MsMatch match = {id, {shorts[0], shorts[1], bytes[0], bytes[1], bytes[2]}};
    for (auto [flags, six, seventh, eighth, name] : sides)
        match.sides.push_back({.flagA = (flags & 1) != 0,
                               .flagB = (flags & 2) != 0,
                               .values = {six[0], six[1], six[2], six[3], six[4], six[5], seventh, eighth},
                               .name = name});
    Matches().arriving.push_back(std::move(match));
}

void OnMatchesComplete() {
    Matches().listed = std::exchange(Matches().arriving, {});
    FrameBroadcast(kMsMatchesListed);
}

MsFeats* FindFeats(MsFeatBoard board) { return ServiceFind(MsCliVisit().feats, board); }

using Names = Repeat<8, Str<20>>;
void OnFeat(uint32_t category, uint32_t value, uint32_t board, uint32_t index, uint32_t score, const char16_t* text,
            Names::Type names) {
    if (!GameMsgRequire(FindFeats({category, board}) || HasRoom(MsCliVisit().feats))) return;
    MsFeats& feats = MsCliVisit().feats[{category, board}];
    if (std::exchange(feats.hasArrived, false)) feats.entries.clear();  // the first feat of a new list
    MsFeat& feat = feats.entries[index];
    feat = {index, value, score, text};
    for (auto [name] : names) feat.names.emplace_back(name);
}

void OnFeatsComplete(uint32_t category, uint32_t board) {
    MsFeats* feats = FindFeats({category, board});
    if (!feats) return;  // there is no notice for a board that has never had any feats
    // No feats have arrived since the last time, so the board is empty now.
    if (std::exchange(feats->hasArrived, true)) feats->entries.clear();
    feats->arrivedAt.SetToNow();
    FrameBroadcast(kMsFeatBoardReady, {category, board});
}

constexpr MsgRecvDef kReceives[] = {
    R<401, OnFeat, U16, U8, U8, U8, U32, Str<64>, Names>,
    R<402, OnFeatsComplete, U16, U8>,
    R<411, OnMatch, U32, Times<2, U16>, Times<3, U8>, Sides>,
    R<412, OnMatchesComplete>,
};

}  // namespace

void MsCliListsRegister() { GameMsgJoin({}, kReceives); }

uint32_t MsCliObserveCount() { return uint32_t(Matches().listed.size()); }
const MsMatch* MsCliObserveGet(uint32_t index) {
    return index < MsCliObserveCount() ? &Matches().listed[index] : nullptr;
}

const MsMatch* MsCliObserveFind(uint32_t id) {
    auto found = std::ranges::find(Matches().listed, id, &MsMatch::id);
    return found == Matches().listed.end() ? nullptr : &*found;
}

void MsCliObserveRefresh() {
    if (Matches().asked.IsYoungerThan(kMatchesGoodMs)) return FrameBroadcast(kMsMatchesListed);
    MsMsgSend<kMsSendListMatches>();
    Matches().asked.SetToNow();
}

void MsCliObserveMatch(uint32_t id) {
    EdCheck(MsCliObserveFind(id));
    MsMsgSend<kMsSendObserve>(id);
}

void MsCliFeatRequest(uint32_t category, uint32_t board) {
    if (const MsFeats* feats = FindFeats({category, board}); feats && feats->arrivedAt.IsYoungerThan(kFeatsGoodMs))
        return FrameBroadcast(kMsFeatBoardReady, {category, board});
    MsMsgSend<kMsSendListFeats>(category, board);
}

const MsFeat* MsCliFeatGet(uint32_t category, uint32_t board, uint32_t index) {
    const MsFeats* feats = FindFeats({category, board});
    return feats ? ServiceFind(feats->entries, index) : nullptr;
}
