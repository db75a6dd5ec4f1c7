// The tournaments, and the parties in them. Also reminds the player of the next round.

#include "Client/HasRoom.h"
#include "Client/Mission/MsCliContext.h"

namespace {

using namespace MsgTable;
using Participation = MsTournaments::Participation;
template <size_t N>
using Numbers = std::span<const uint32_t, N>;

constexpr uint32_t kAskAgainMs = 2000;
// A request names the version of the rows that the client has. Older rows are requested as if there were none.
constexpr uint32_t kVersionGoodMs = 60'000;
constexpr uint32_t kLastState = MsTournament::kOver;

MsTournaments& Store() { return MsCliVisit().tournaments; }

constexpr uint32_t kAnyList = 0;

// Finds the tournament among those of the player's party.
Participation* FindParticipation(uint32_t tournament, uint32_t list = kAnyList) {
    for (Participation& participation : Store().participations)
        if (participation.tournament == tournament && (list == kAnyList || participation.list == list))
            return &participation;
    return nullptr;
}

const std::vector<MsTournamentRow>* FindRows(uint32_t id, uint32_t list) {
    MsTournaments::Entry* entry = ServiceFind(Store().shown, id);
    const MsTournaments::List* found = entry ? ServiceFind(entry->lists, list) : nullptr;
    return found ? &found->rows : nullptr;
}

void TellTable() {
    if (!Store().arriving) FrameBroadcast(kMsTournamentsChanged);
}

void TellSchedule() {
    FrameBroadcast(kMsScheduleChanged);
    MsCliTournRemind();
}

void OnTableBegins() {
    if (!GameMsgRequire(!Store().arriving)) return;
    Store().arriving.emplace();
    Store().participations.clear();  // the server sends these again, too
}

void OnTableComplete() {
    if (!GameMsgRequire(Store().arriving.has_value())) return;
    Store().shown = *std::exchange(Store().arriving, {});
    FrameBroadcast(kMsScheduleChanged);
    TellTable();
    MsCliTournRemind();
}

// `bytes`, `shorts` and the words are named by their width. MsTournament says what they mean.
template <bool Replaces>
void OnTournament(uint32_t id, uint32_t kind, TextId name, TextId titleFormat, uint32_t serverNow, Numbers<3> times,
                  Numbers<5> bytes, Numbers<5> shorts, uint32_t word, Numbers<2> pair, uint32_t lastWord,
                  uint32_t state) {
    const uint32_t prizeText = pair[0];
    MsTournaments::Table& table = Store().TableToUpdate();
    if (!GameMsgRequire(table.contains(id) || (!Replaces && HasRoom(table)))) return;
    if (!GameMsgRequire(id && kind <= MsTournament::kForGuildHalls && state <= kLastState &&
                        prizeText < kConstPrizeTexts))
        return;
    table[id] = {{.id = id,
                  .kind = kind,
                  .name = name,
                  .titleFormat = titleFormat,
                  .entriesOpen = times[0],
                  .entriesClose = times[1],
                  .start = times[2],
                  .partySizes = {bytes[0], bytes[1]},
                  .rounds = {bytes[2], bytes[3], bytes[4]},
                  .values = {shorts[0], shorts[1], shorts[2], shorts[3], shorts[4], word, pair[1], prizeText, lastWord},
                  .state = state,
                  .base = TimeGetSeconds() - serverNow}};  // the server's times count from here
    TellTable();
    MsCliTournRemind();
}

void OnParticipation(uint32_t tournament, uint32_t list, uint32_t state, const char16_t* name) {
    if (!GameMsgRequire(HasRoom(Store().participations))) return;
    Store().participations.push_back({tournament, list, state, GcText<32>(name).text});
    TellSchedule();
}

void OnParticipationChanged(uint32_t tournament, uint32_t list, uint32_t state, const char16_t* name) {
    Participation* participation = FindParticipation(tournament);  // in any list, as the list may be what has changed
    if (!participation) return;
    *participation = {tournament, list, state, GcText<32>(name).text};
    TellSchedule();
}

void OnParticipationRemoved(uint32_t tournament, uint32_t list) {
    Participation* participation = FindParticipation(tournament, list);
    if (!participation) return;
    std::swap(*participation, Store().participations.back());
    Store().participations.pop_back();
    TellSchedule();
}

void OnTournamentRemoved(uint32_t id) {
    if (!GameMsgRequire(Store().TableToUpdate().contains(id))) return;
    OnParticipationRemoved(id, kAnyList);
    Store().TableToUpdate().erase(id);
    TellTable();
}

void OnListsRemoved(uint32_t id) {
    MsTournaments::Entry* entry = ServiceFind(Store().TableToUpdate(), id);
    if (!GameMsgRequire(entry)) return;
    entry->lists.clear();
    OnParticipationRemoved(id, kAnyList);
    TellTable();
    MsCliTournRemind();  // also if the schedule hasn't changed
}

void OnRow(uint32_t id, const char16_t* name, const char16_t* tag, uint32_t opponent, Numbers<4> bytes,
           Numbers<2> shorts, Numbers<4> groupBytes, Numbers<2> groupShorts, Numbers<3> words, uint32_t state) {
    constexpr uint32_t kNoOpponent = 0xFFFF;
    auto& rows = Store().arrivingRows;
    if (!GameMsgRequire(HasRoom(rows))) return;
    rows.push_back(
        {.id = id,
         .name = GcText<32>(name).text,
         .tag = GcText<5>(tag).text,
         .opponent = opponent == kNoOpponent ? -1 : int32_t(opponent),
         // The server sends the points before the tie-break.
         .values = {bytes[0], bytes[1], bytes[2], bytes[3], shorts[1], shorts[0]},
         .valuesInGroup = {groupBytes[0], groupBytes[1], groupBytes[2], groupBytes[3], groupShorts[1], groupShorts[0]},
         .words = {words[0], words[1], words[2]},
         .position = uint32_t(rows.size() + 1),
         .state = state});
}

void OnRowsComplete(uint32_t id, uint32_t list, uint32_t version) {
    std::vector<MsTournamentRow> rows = std::exchange(Store().arrivingRows, {});
    MsTournaments::Entry* entry = ServiceFind(Store().TableToUpdate(), id);
    if (!entry) return;
    MsTournaments::List& received = entry->lists[list];
    received = {.version = version, .rows = std::move(rows)};
    received.fetched.SetToNow();
    FrameBroadcast(kMsTournamentRowsArrived, {id, list});
}

template <uint16_t Id, bool Replaces>
constexpr MsgRecvDef kTournamentRow = R<Id, OnTournament<Replaces>, U32, U8, U32, U32, U32, Times<3, U32>, Times<5, U8>,
                                        Times<5, U16>, U32, Times<2, U8>, U32, U8>;

constexpr MsgRecvDef kReceives[] = {
    R<370, OnTableBegins>,
    R<371, OnTableComplete>,
    kTournamentRow<372, false>,
    R<373, OnTournamentRemoved, U32>,
    R<374, OnListsRemoved, U32>,
    kTournamentRow<375, true>,
    R<376, OnParticipation, U32, U16, U8, Str<64>>,
    R<377, OnParticipationRemoved, U32, U16>,
    R<378, OnParticipationChanged, U32, U16, U8, Str<64>>,
    R<379, OnRow, U16, Str<64>, Str<6>, U16, Times<4, U8>, Times<2, U16>, Times<4, U8>, Times<2, U16>, Times<3, U32>,
      U8>,
    R<380, OnRowsComplete, U32, U16, U8>,
};

// The reminder.

enum : TextId {
    kTextTakesEntries = 59884,
    kTextEntering = 59885,
    kTextRoundIsPlayed = 59901,
    kTextMustEnter = 61782,
    kTextSitsOut = 63053,
};
constexpr uint32_t kPartySitsOut = 1;

bool IsStillIn(const Participation& participation) {
    constexpr uint32_t kStates = 0b1'1111'1101'0010;  // a bit for each state in which the party is still in
    return participation.state < 32 && kStates >> participation.state & 1;
}

bool IsPlayedFrom(const MsTournament& tournament, uint32_t mapType) {
    const bool isForHalls = tournament.kind == MsTournament::kForGuildHalls;
    return mapType == (isForHalls ? kMapTypeGuildHall : kMapTypeTournamentLobby);
}

// Returns the text of the reminder that a round has been called, and the button that the reminder has besides kView.
std::pair<TextId, uint32_t> CallToRound(const Participation& participation) {
    if (participation.state == kPartySitsOut) return {kTextSitsOut, 0};
    if (!g_msCliCallbacks.PyCliIsEntryPending()) return {kTextMustEnter, MsReminder::kEnter};
    const bool canCancel = g_msCliCallbacks.PyCliIsEntering() && g_msCliCallbacks.PyCliIsLeader();
    return {kTextEntering, canCancel ? uint32_t(MsReminder::kCancel) : 0};
}

// Composes the reminder. Its text is null if the tournament's state needs none.
MsReminder Compose(const MsTournament& tournament, const Participation& participation) {
    const ConstTournamentProgress& rounds = tournament.rounds;
    const CodedString name = TextEncodeId(tournament.name), round = ConstTournamentFormatRound(rounds);
    switch (tournament.state) {
        case MsTournament::kTakesEntries:
            return {TextEncodeFormat(kTextTakesEntries, {{kCoded1, name}}), MsReminder::kView};
        case MsTournament::kRoundIsCalled: {
            const auto [text, button] = CallToRound(participation);
            return {TextEncodeFormat(text, {{kNum1, rounds.count},
                                            {kNum2, rounds.current},
                                            {kCoded1, name},
                                            {kStr2, participation.name.c_str()},
                                            {kCoded3, round}}),
                    MsReminder::kView | button};
        }
        case MsTournament::kRoundIsPlayed:
            return {
                TextEncodeFormat(kTextRoundIsPlayed,
                                 {{kCoded1, name}, {kCoded2, round}, {kNum1, rounds.count}, {kNum2, rounds.current}}),
                MsReminder::kView};
    }
    return {};
}

}  // namespace

void MsCliTournRegister() { GameMsgJoin({}, kReceives); }

void MsCliTournRemind() {
    MsTournaments& store = Store();
    const uint32_t mapType = MsCliGetMapType();
    if (store.arriving || (mapType != kMapTypeGuildHall && mapType != kMapTypeTournamentLobby)) return;
    MsReminder next = {};
    for (const auto& [id, entry] : store.shown) {
        const MsTournament& tournament = entry.tournament;
        const Participation* participation = FindParticipation(id);
        const uint32_t left = uint32_t(std::max(int32_t(tournament.base + tournament.start - TimeGetSeconds()), 0));
        if (!participation || !IsStillIn(*participation) || !IsPlayedFrom(tournament, mapType)) continue;
        const bool isSooner = !next.text || left < next.secondsLeft;
        if (!isSooner) continue;
        if (const MsReminder reminder = Compose(tournament, *participation); reminder.text)
            next = {reminder.text, reminder.buttons, id, left};
    }
    const bool wasReminderShown = store.isReminderShown;
    store.isReminderShown = next.text != nullptr;
    if (wasReminderShown || store.isReminderShown) FrameBroadcast(kMsReminder, next);
}

uint32_t MsCliTournamentCount() { return uint32_t(Store().shown.size()); }

const MsTournament* MsCliTournamentGet(uint32_t id) {
    const MsTournaments::Entry* entry = ServiceFind(Store().shown, id);
    return entry ? &entry->tournament : nullptr;
}

const MsTournament* MsCliTournamentNext(uint64_t& cursor) {
    if (cursor > UINT32_MAX) return nullptr;
    auto found = Store().shown.lower_bound(uint32_t(cursor));
    if (found == Store().shown.end()) return nullptr;
    cursor = uint64_t(found->first) + 1;
    return &found->second.tournament;
}

uint32_t MsCliTournamentGetScheduleKind(uint32_t id) {
    const Participation* participation = FindParticipation(id);
    return participation ? participation->list : 0;
}

bool MsCliTournRequestRows(uint32_t id, uint32_t list) {
    MsTournaments::Entry* entry = ServiceFind(Store().shown, id);
    if (!entry) return false;
    MsTournaments::List& known = entry->lists[list];
    if (known.fetched.IsYoungerThan(kAskAgainMs)) return true;
    const bool isVersionGood = known.fetched.IsYoungerThan(kVersionGoodMs + 1);  // still good when exactly this old
    MsMsgSend<kMsSendListParties>(id, list, isVersionGood ? known.version : 0);
    known.fetched.SetToNow();
    return true;
}

uint32_t MsCliTournamentGetRowCount(uint32_t id, uint32_t list) {
    const auto* rows = FindRows(id, list);
    return rows ? uint32_t(rows->size()) : 0;
}

const MsTournamentRow* MsCliTournamentGetRow(uint32_t id, uint32_t list, uint32_t index) {
    const auto* rows = FindRows(id, list);
    return rows && index < rows->size() ? &(*rows)[index] : nullptr;
}
