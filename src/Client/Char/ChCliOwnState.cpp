// Numbers about the player's character: statistics, balances, flags and titles. Also the preferences that the server
// keeps for the character.
#include <utility>

#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"
#include "Client/ChatLine.h"
#include "Settings/Pref.h"

namespace {

using namespace MsgTable;
using Six = std::span<const uint32_t, 6>;

constexpr TextId kTextTenths = 33145, kTextTitleWithRank = 33146, kTextLevelReached = 84410;

// The standings, by AvEffect::StandingGain::kind.
constexpr ChCliBalance kStandings[] = {kBalanceStanding1, kBalanceStanding2, kBalanceStanding3, kBalanceStanding4};

void OnStats(const char16_t* name, Six values) {
    std::optional<ChCliStatsRecord>& stats = ChCliMap().stats;
    if (!GameMsgRequire(!stats)) return;
    stats = {name};
    std::ranges::copy(values, stats->values.begin());
    FrameBroadcast(kChCliStatsCreated, *stats);
}

void OnStatsName(const char16_t* name) {
    std::optional<ChCliStatsRecord>& stats = ChCliMap().stats;
    if (!GameMsgRequire(stats.has_value())) return;
    stats->name = name;
    FrameBroadcast(kChCliStatsRenamed, *stats);
}

void OnStatsValues(Six values) {
    std::optional<ChCliStatsRecord>& stats = ChCliMap().stats;
    if (!GameMsgRequire(stats.has_value())) return;
    std::ranges::copy(values, stats->values.begin());
    FrameBroadcast(kChCliStatsChanged, *stats);
}

// Returns the second number of kTextLevelReached. It is the same for all levels of a range.
uint32_t ChCliBalanceTier(int32_t level) { return level <= 10 ? 5 : level <= 15 ? 10 : 15; }

void ShowBalances() {
    ChCliMapState& map = ChCliMap();
    if (!std::exchange(map.hasNewBalances, false)) return;
    const auto old = std::exchange(map.shownBalances, map.balances);
    for (uint32_t balance = 0; balance < kBalances; ++balance) {
        const int32_t value = map.shownBalances[balance];
        if (value == old[balance]) continue;
        FrameBroadcast(kChCliBalanceChanged, balance);
        if (balance == kBalanceLevel)
            CommCliShowCodedText(
                kChatSystem, TextEncodeFormat(kTextLevelReached, {{kNum1, value}, {kNum2, ChCliBalanceTier(value)}}));
    }
}

void OnBalanceChange(uint32_t balance, uint32_t change) {
    ChCliMapState& map = ChCliMap();
    const bool isGain = int32_t(change) >= 0;
    map.balances[balance] += int32_t(change);
    if (const CharAgent* own = CharAgentOwn(); own && isGain) {
        if (balance == kBalanceExperience) Views().AvQueueCharEffect(own->id, AvEffect::Experience{change});
        for (uint32_t kind = 0; kind < std::size(kStandings); ++kind)
            if (balance == kStandings[kind]) Views().AvQueueCharEffect(own->id, AvEffect::StandingGain{kind, change});
    }
    if (!std::exchange(map.hasNewBalances, true)) Views().AvDefer(ShowBalances);
}

void OnBalances(std::span<const uint32_t, kBalances> values) {
    ChCliMapState& map = ChCliMap();
    std::ranges::copy(values, map.balances.begin());
    const auto old = std::exchange(map.shownBalances, map.balances);
    for (uint32_t balance = 0; balance < kBalances; ++balance) {
        const bool wasKnown = old[balance] != 0;  // all are 0 until the first values arrive
        if (wasKnown && old[balance] != map.balances[balance]) FrameBroadcast(kChCliBalanceChanged, balance);
    }
}

template <uint32_t standing>
void OnStandingMax(uint32_t most) {
    ChCli().standingMax[standing] = most;
    FrameBroadcast(kChCliStandingMaxChanged[standing]);
}

void OnOwnValue(uint32_t value) {
    ChCliMap().ownValue = value;
    FrameBroadcast(kChCliOwnValueChanged, ChCliMap().ownValue);
}
void OnOwnCampaign(uint32_t value) { ChCliMap().ownCampaign = value; }
void OnOwnGuildTagHidden(uint32_t isHidden) { ChCliMap().hidesOwnGuildTag = isHidden; }

void OnOwnFlags(uint32_t value, uint32_t mask) {
    uint32_t& flags = ChCliMap().ownFlags;
    flags = (flags & ~mask) | value;  // `value` may also set bits outside `mask`
    FrameBroadcast(kChCliOwnFlagsChanged, {mask, flags});
}

void OnFoeCount(uint32_t beaten, uint32_t remaining) {
    ChCliMap().foeCount = {beaten, remaining};
    FrameBroadcast(kChCliFoeCountChanged, ChCliMap().foeCount);
}

void OnTitleName(uint32_t title, uint32_t flags, uint32_t rank, CodedString name) {
    if (GameMsgRequire(HasRoomFor(ChCli().titleNames, title))) ChCli().titleNames[title] = {flags, rank, name};
}

void OnTitleTrack(uint32_t number, std::span<const uint32_t, ChCliTitleTrack::kWords> words, CodedString pointsText,
                  CodedString nextPointsText) {
    if (!GameMsgRequire(HasRoomFor(ChCliMap().titleTracks, number))) return;
    ChCliTitleTrack& track = ChCliMap().titleTracks[number];
    track = {{}, pointsText, nextPointsText};
    std::ranges::copy(words, track.words.begin());
    FrameBroadcast(kChCliTitleTrackChanged, number);
}

void OnTitleProgress(uint32_t number, uint32_t points) {
    ChCliTitleTrack* track = ServiceFind(ChCliMap().titleTracks, number);
    const bool hasNextTitle = track && !track->nextPointsText.empty();
    if (!hasNextTitle) return;  // the points of a finished track stay as they are
    track->words[ChCliTitleTrack::kPoints] = points;
    FrameBroadcast(kChCliTitleTrackChanged, number);
}

constexpr MsgRecvDef kReceives[] = {
    R<49, OnStats, Str<32>, Times<6, U32>>,
    R<50, OnStatsName, Str<32>>,
    R<51, OnStatsValues, Times<6, U32>>,
    R<112, OnOwnValue, U8>,
    R<124, OnOwnCampaign, U32>,
    R<125, OnOwnGuildTagHidden, U32>,
    R<182, PrefLoadCharacter, Bytes<256>>,
    R<234, OnBalances, Times<kBalances, U32>>,
    R<235, OnStandingMax<0>, U32>,
    R<236, OnStandingMax<1>, U32>,
    R<237, OnStandingMax<2>, U32>,
    R<238, OnStandingMax<3>, U32>,
    R<239, OnBalanceChange, Below<kBalances, U32>, U32>,
    R<240, OnOwnFlags, U32, U32>,
    R<244, OnTitleName, Entry, U32, U32, Str<8>>,
    R<246, OnTitleProgress, U32, U32>,
    R<247, OnTitleTrack, Entry, Times<ChCliTitleTrack::kWords, U32>, Str<8>, Str<8>>,
    R<253, OnFoeCount, U32, U32>,
};

}  // namespace

void ChCliOwnStateRegister() { GameMsgJoin({}, kReceives); }

const ChCliStatsRecord* ChCliGetStatsRecord() { return ChCliMap().stats ? &*ChCliMap().stats : nullptr; }

int32_t ChCliGetPointBalance(uint32_t balance) {
    EdCheck(balance < kBalances);
    return ChCliMap().shownBalances[balance];
}

uint32_t ChCliBalanceCompare() {
    const int32_t first = ChCliGetPointBalance(kBalanceStanding1), second = ChCliGetPointBalance(kBalanceStanding2);
    if (first == second) return 4;
    return first > second ? 0 : 1;
}

uint32_t ChCliGetStandingMax1() { return ChCli().standingMax[0]; }
uint32_t ChCliGetStandingMax2() { return ChCli().standingMax[1]; }
uint32_t ChCliGetStandingMax3() { return ChCli().standingMax[2]; }
uint32_t ChCliGetStandingMax4() { return ChCli().standingMax[3]; }
uint32_t ChCliGetOwnValue() { return ChCliMap().ownValue; }
uint32_t ChCliGetOwnCampaign() { return ChCliMap().ownCampaign; }
bool ChCliOwnTagSuppressed() { return ChCliMap().hidesOwnGuildTag; }
uint32_t ChCliGetOwnFlags() { return ChCliMap().ownFlags; }
bool ChCliGetOwnFlagBit(uint32_t bit) {
    EdCheck(bit < 8);
    return ChCliGetOwnFlags() >> bit & 1;
}
uint32_t ChCliGetBeatenFoes() { return ChCliMap().foeCount.beaten; }
uint32_t ChCliGetRemainingFoes() { return ChCliMap().foeCount.remaining; }

std::optional<uint32_t> ChCliTitleTrackEnumNext(uint32_t& cursor) {
    while (const auto* track = FindNext(ChCliMap().titleTracks, cursor))
        if (track->second.Value()) return track->first;
    return {};
}

const ChCliTitleTrack& ChCliGetTitleTrack(uint32_t track) { return FindOrBlank(ChCliMap().titleTracks, track); }
CodedString ChCliTitleTrackPointsText(uint32_t track) { return ChCliGetTitleTrack(track).pointsText.c_str(); }
CodedString ChCliTitleTrackNextText(uint32_t track) { return ChCliGetTitleTrack(track).nextPointsText.c_str(); }
uint32_t ChCliTitleTrackValue(uint32_t track) { return ChCliGetTitleTrack(track).Value(); }
const ChCliTitleName& ChCliGetTitleName(uint32_t title) { return FindOrBlank(ChCli().titleNames, title); }

CodedString ChCliGetTitleLabel(uint32_t number, uint32_t gender, bool withRank) {
    const ChCliTitleName& title = ChCliGetTitleName(number);
    if (!withRank || title.name.empty()) return title.name.c_str();
    return TextAppendFormat(TextEncodeId(gender ? kTextFemale : kTextMale), kTextTitleWithRank,
                            {{kCoded1, title.name.c_str()}, {kCoded2, ChCliTitleRankText(title.flags, title.rank)}});
}

CodedString ChCliTitleRankText(uint32_t flags, uint32_t value) {
    return flags & kTitleInTenths ? TextEncodeFormat(kTextTenths, {{kNum1, value / 10}, {kNum2, value % 10}})
                                  : TextEncodeNumber(value);
}
