// The sides of a match, their scores, and what is announced about them.

#include "Client/Mission/MsCliContext.h"
#include "Const/ConstColor.h"

namespace {

constexpr TextId kTextGuildWithTag = 2654, kTextPartyOf = 2656, kTextWinsInARow = 2652;

MsSides& Sides() { return MsCliVisit().sides; }

MsSide* SideAt(uint32_t index) { return ServiceFind(Sides().byIndex, index); }

std::optional<uint32_t> FindIndex(uint32_t key, uint32_t skip = 0) {
    for (uint32_t index : Sides().order) {
        if (SideAt(index)->key != key) continue;
        if (skip == 0) return index;
        --skip;
    }
    return {};
}

void CheckIsInField() { EdCheck(MsCliGetInstanceType() == kInstanceField); }

const MsSide* CheckFieldAndFindSide(uint32_t index) {
    CheckIsInField();
    return SideAt(index);
}

// Returns null if there is no side, or if its details haven't arrived: the server sends them after the side itself.
const MsSide::Details* DetailsOf(const MsSide* side) {
    if (!side) return nullptr;
    const auto& details = side->flags & MsSide::kIsPlayer ? side->player : side->guild;
    return details ? &*details : nullptr;
}

void OnSide(uint32_t index, uint32_t key, uint32_t flags, uint32_t team, uint32_t region, const char16_t* name) {
    if (!GameMsgRequire(!SideAt(index))) return;
    Sides().byIndex[index] = {key, flags, team, region, name};
    Sides().order.push_back(index);
}

void OnPlayerDetails(uint32_t index, uint32_t rank, uint32_t rating, const char16_t* name) {
    MsSide* side = SideAt(index);
    if (GameMsgRequire(side && side->flags & MsSide::kIsPlayer)) side->player = {rank, rating, name};
}

void OnGuildDetails(uint32_t index, std::span<const uint32_t, 5> cape, uint32_t emblem, uint32_t trim, uint32_t rank,
                    uint32_t rating, const char16_t* name, const char16_t* tag) {
    MsSide* side = SideAt(index);
    if (!GameMsgRequire(side && side->flags & MsSide::kIsGuild)) return;
    // A tag has four letters at most, although the message has room for five.
    side->guild = {
        rank, rating, name, GcText<5>(tag).text, {cape[0], cape[1], cape[2], cape[3], cape[4], emblem, trim}};
}

// Scores.

MsStopwatch* ScoreClock(uint32_t index) {
    auto found = Sides().scores.find(index);
    return found != Sides().scores.end() && found->second ? &*found->second : nullptr;
}

void OnScore(uint32_t index, uint32_t flags, uint32_t limit, CodedString caption, uint32_t value,
             CodedString secondCaption, uint32_t display, uint32_t styleA, uint32_t styleB) {
    auto& clock = Sides().scores[index];
    clock = {};
    if (flags & MsScore::kHasClock) clock.emplace(limit).RunFrom(0);
    FrameBroadcast(kMsScoreShown, {index, flags, limit, caption, value, secondCaption, display, styleA, styleB});
}

void OnScoreRemoved(uint32_t index) {
    Sides().scores.erase(index);
    FrameBroadcast(kMsScoreRemoved, index);
}

void OnScoreClockResumed(uint32_t index, uint32_t /*unused*/) {
    if (MsStopwatch* clock = ScoreClock(index)) clock->RunFrom(clock->Elapsed());
}

void OnScoreClockStopped(uint32_t index, uint32_t elapsed) {
    if (MsStopwatch* clock = ScoreClock(index); clock && clock->IsRunning()) clock->StopAt(elapsed);
}

// Announcements.

enum Color : uint32_t { kUsual = 0, kGreen = 0xFF00FF00, kRed = 0xFFFF0000, kWhite = 0xFFFFFFFF };
enum Extra { kPlain, kWithSide, kWithWins, kWithTieBreak };
constexpr TextId kTextTieBreak = 2653;

struct Wording {
    TextId text = kTextNone;
    Color color = kUsual;
    Extra extra = kPlain;
};
struct Announcement {
    Wording own, other;           // the texts for players: about their own side, and about another side
    Wording watchedOwn, watched;  // the texts for observers: about their own side, and about another side
};
constexpr Wording Side(TextId text, Color color = kUsual) { return {text, color, kWithSide}; }
constexpr Announcement ToAll(Wording all) { return {all, all, all, all}; }
constexpr Announcement Each(Wording own, Wording other, Wording watched) { return {own, other, watched, watched}; }

// By the kind that the server names.
constexpr Announcement kAnnouncements[] = {
    Each({2628, kRed}, {}, {}),
    Each({2629, kRed}, {}, {}),
    Each({2630}, {2631}, Side(2632)),
    Each({37712}, {54519}, Side(54520)),
    {{2636}, Side(2638), {2636}, Side(2638)},
    Each({2633}, {2634}, Side(2635)),
    Each({2639, kRed}, {}, Side(2640)),
    ToAll({2641, kWhite}),
    ToAll({2642, kWhite}),
    Each({2643}, {2644}, Side(2645)),
    ToAll({28139}),
    {{54746, kRed}, {54745, kGreen}, Side(54747, kRed), Side(54747, kWhite)},
    {{58608, kRed}, {58608, kGreen}, {58608, kRed}, {58608, kWhite}},
    ToAll({}),
    ToAll({2646, kWhite, kWithTieBreak}),
    ToAll({2647, kWhite}),
    Each({2648, kUsual, kWithWins}, {}, Side(2649)),
    Each({2650, kUsual, kWithWins}, {}, Side(2651)),
};

CodedString Subtitle(Extra extra) {
    const uint32_t type = MsCliGetMapType();
    const bool countsWins = type != kMapTypeArenaLobby && type != kMapTypeArena && type != kMapTypeTournamentBattle;
    if (extra == kWithWins && countsWins)
        return TextEncodeFormat(kTextWinsInARow, {{kNum1, MsCliState::Get().winsInARow}});
    return extra == kWithTieBreak ? TextEncodeId(kTextTieBreak) : nullptr;
}

void OnAnnouncement(uint32_t kind, uint32_t key) {
    const std::optional<uint32_t> index = key ? FindIndex(key) : std::nullopt;
    if (kind >= std::size(kAnnouncements) || (key && !index)) return;
    const MsSide* ownSide = SideAt(g_msCliCallbacks.PyCliGetOwnPartyId());  // a side's index is its party's id
    const bool isOwn = index && ownSide && ownSide->key == key, watches = MsCliIsObserving();
    const uint32_t team = index ? SideAt(*index)->team : 0;

    const Announcement& all = kAnnouncements[kind];
    const Wording& toPlayers = isOwn ? all.own : all.other;
    const Wording& toObservers = isOwn ? all.watchedOwn : all.watched;
    const Wording& wording = watches ? toObservers : toPlayers;
    if (wording.text == kTextNone) return;
    uint32_t color = wording.color;
    if (color == kUsual) {
        if (watches && team)
            color = ConstColorGetTeamTextColor(team);
        else
            color = watches || isOwn ? kGreen : kRed;
    }
    const TextId teamText = team ? ConstColorGetTeamText(team) : kTextUnknown;
    const CodedString title = wording.extra == kWithSide
                                  ? TextEncodeFormat(wording.text, {{kCoded1, TextEncodeId(teamText)}})
                                  : TextEncodeId(wording.text);
    FrameBroadcast(kMsBanner, {.title = title, .subtitle = Subtitle(wording.extra), .color = color});
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<390, [](uint32_t wins) { MsCliState::Get().winsInARow = wins; }, U32>,
    R<399, OnAnnouncement, U8, U32>,
    R<420, OnScore, U8, U8, U32, Str<122>, U32, Str<122>, U32, U8, U8>,
    R<421, OnScoreRemoved, U8>,
    R<422, OnScoreClockResumed, U8, U32>,
    R<423, OnScoreClockStopped, U8, U32>,
    R<426, OnPlayerDetails, U16, U32, U32, Str<20>>,
    R<427, OnSide, U16, U32, U8, U8, U8, Str<20>>,
    R<428, OnGuildDetails, U16, Times<5, U8>, U16, U8, U32, U32, Str<32>, Str<6>>,
};

}  // namespace

void MsCliSidesRegister() { GameMsgJoin({}, kReceives); }

bool MsCliMemberExists(uint32_t key) { return FindIndex(key).has_value(); }
bool MsCliSideExistsInField(uint32_t key) { return MsCliGetInstanceType() == kInstanceField && MsCliMemberExists(key); }

uint32_t MsCliGetMemberCount() {
    CheckIsInField();
    return uint32_t(Sides().order.size());
}

uint32_t MsCliMemberFind(uint32_t key, uint32_t skip) {
    CheckIsInField();
    return FindIndex(key, skip).value_or(0);
}

std::vector<uint32_t> MsCliMemberListKeys() {
    CheckIsInField();
    std::vector<uint32_t> keys;
    for (uint32_t index : Sides().order) keys.push_back(SideAt(index)->key);
    return keys;
}

CodedString MsCliMemberGetNameText(uint32_t index) {
    const MsSide* side = CheckFieldAndFindSide(index);
    if (!side) return TextEncodeId(kTextUnknown);
    if (side->player) return TextEncodePlain(side->player->name.c_str());
    if (const auto& guild = side->guild)
        return TextEncodeFormat(kTextGuildWithTag, {{kStr1, guild->name.c_str()}, {kStr2, guild->tag.c_str()}});
    return TextEncodeFormat(kTextPartyOf, {{kStr1, side->name.c_str()}});
}

uint32_t MsCliMemberGetTeamValue(uint32_t index) {
    const MsSide* side = CheckFieldAndFindSide(index);
    return side ? side->team : 0;
}

uint32_t MsCliMemberGetRegion(uint32_t index) {
    constexpr uint32_t kNoRegion = 7;
    const MsSide* side = CheckFieldAndFindSide(index);
    return side ? side->region : kNoRegion;
}

uint32_t MsCliMemberGetRank(uint32_t index) {
    const MsSide::Details* details = DetailsOf(CheckFieldAndFindSide(index));
    return details ? details->rank : 0;
}

uint32_t MsCliMemberGetRating(uint32_t index) {
    const MsSide::Details* details = DetailsOf(CheckFieldAndFindSide(index));
    return details ? details->rating : 0;
}

const MsCape* MsCliMemberGetGuildDetails(uint32_t index) {
    const MsSide* side = CheckFieldAndFindSide(index);
    return side && side->flags & MsSide::kShowsCape && side->guild ? &side->guild->cape : nullptr;
}

uint32_t MsCliScoreGetTime(uint32_t index) {
    const MsStopwatch* clock = ScoreClock(index);
    return clock ? clock->RemainingOrElapsed() : 0;
}
