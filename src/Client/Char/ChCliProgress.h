// What the player's character has achieved and explored: quests, balances, titles, maps and markers, and the scores of
// a match.
#pragma once

#include <optional>

#include "Base/rtl/BitArray.h"
#include "Client/Char/ChCli.h"

// Quests. Their texts are coded strings.
enum ChCliQuestFlags : uint32_t {
    kQuestHasDetails = 0x1,
    kQuestMarkerMoved = 0x2,
};
struct ChCliQuestMarker {
    uint32_t id;
    AgLocation marker;  // may be kAgNowhere
    uint32_t markerMap;
    uint32_t flags;
};
struct ChCliQuest : ChCliQuestMarker {
    std::u16string name, description;
    std::u16string thirdText;
    uint32_t challengeMap;
    std::u16string challengeText1, challengeText2;  // the details, which arrive on request
};
const ChCliQuest* ChCliQuestEnumNext(uint32_t& cursor);
const ChCliQuest* ChCliGetQuestEntry(uint32_t quest);
const ChCliQuest* ChCliQuestGetDetails(uint32_t quest);  // null until the details have arrived
const ChCliQuest* ChCliGetCurrentQuest();
const BitArray& ChCliGetQuestDoneBits();

// These ignore quests that aren't in the log. The selected quest is the one that the player looks at in the log. The
// current quest is the one that the player follows, with its marker on the maps.
void ChCliQuestSendSelected(uint32_t quest);
void ChCliQuestRequestDetails(uint32_t quest);
void ChCliQuestSetCurrent(uint32_t quest);
void ChCliQuestClearCurrent();

// kChCliQuestCurrentShown: the player has chosen the current quest, or its marker has been corrected.
// kChCliQuestMadeCurrent: the server has chosen it.
constexpr UiEventCode<ChCliQuestMarker> kChCliQuestAdded{0x10000147};
constexpr UiEventCode<ChCliQuestMarker> kChCliQuestDetailsChanged{0x10000148};
constexpr UiEventCode<> kChCliQuestCurrentCleared{0x10000149};
constexpr UiEventCode<ChCliQuestMarker> kChCliQuestCurrentShown{0x1000014A};
constexpr UiEventCode<uint32_t> kChCliQuestRemoved{0x1000014B};
constexpr UiEventCode<ChCliQuestMarker> kChCliQuestMadeCurrent{0x1000014C};
constexpr UiEventCode<ChCliQuestMarker> kChCliQuestMarkerMoved{0x1000014D};

// Posted with the rewards when something has been completed.
struct ChCliReward {
    static constexpr uint32_t kExperienceAndGold = 4;  // the kind whose values are experience, gold and skill points
    uint32_t kind;
    std::array<uint32_t, 3> values;
};
struct ChCliCompletion {
    CodedString title;  // may be null
    std::span<const ChCliReward> rewards;
    // Bit 0 stands for a mission's goal, and bit 1 for its bonus. `goals` had been reached before, and `newGoals` have
    // just been reached.
    uint32_t goals, newGoals;
    uint32_t rating;  // only for a completed mission: 0 to 3
};
constexpr UiEventCode<ChCliCompletion> kChCliQuestCompleted{0x1000014E};
constexpr UiEventCode<ChCliCompletion> kChCliChallengeCompleted{0x1000014F};
constexpr UiEventCode<ChCliCompletion> kChCliMissionCompleted{0x10000150};
constexpr UiEventCode<ChCliCompletion> kChCliMissionGoalsReached{0x10000151};
constexpr UiEventCode<ChCliCompletion> kChCliAreaCleared{0x10000152};

// The statistics on the general page of the character panel.
struct ChCliStatsRecord {
    std::u16string name;
    std::array<int32_t, 6> values;
};
const ChCliStatsRecord* ChCliGetStatsRecord();
constexpr UiEventCode<ChCliStatsRecord> kChCliStatsCreated{0x1000002A};
constexpr UiEventCode<ChCliStatsRecord> kChCliStatsRenamed{0x1000002B};
constexpr UiEventCode<ChCliStatsRecord> kChCliStatsChanged{0x1000002C};

// Balances: the character's experience, level and points. Changes appear here only after the 3D world has shown what
// caused them.
//
// Standings are points that the character earns with a faction or in matches, and can spend. The balance after each
// standing, such as 2 after kBalanceStanding1, counts all points that were ever earned. Standings have the numbers of
// their ChCliGetStandingMax functions, which aren't in the order of the balances.
enum ChCliBalance : uint32_t {
    kBalanceExperience = 0,
    kBalanceStanding1 = 1,
    kBalanceStanding2 = 3,
    kBalanceStanding4 = 5,
    kBalanceLevel = 9,
    kBalanceStanding3 = 11,
    kBalanceSkillPoints = 13,
    kBalanceSkillPointsEarned = 14,
    kBalances = 15,
};
int32_t ChCliGetPointBalance(uint32_t balance);
// Returns 0 if the first standing is higher than the second, 1 if it is lower, and 4 if they are equal.
uint32_t ChCliBalanceCompare();
// Each returns the highest possible value of one standing: that with the number in the function's name.
uint32_t ChCliGetStandingMax1();
uint32_t ChCliGetStandingMax2();
uint32_t ChCliGetStandingMax3();
uint32_t ChCliGetStandingMax4();
constexpr UiEventCode<uint32_t> kChCliBalanceChanged{0x10000066};
constexpr UiEventCode<> kChCliStandingMaxChanged[] = {{0x10000067}, {0x10000068}, {0x10000069}, {0x1000006A}};

uint32_t ChCliGetOwnValue();  // the value of message 112
uint32_t ChCliGetOwnCampaign();
bool ChCliOwnTagSuppressed();  // whether the character's name is shown without the guild's tag
constexpr UiEventCode<uint32_t> kChCliOwnValueChanged{0x10000035};

// Where the cape, the helm, the costume and its headpiece are shown. Each has two bits: the lower one for the field,
// the higher one for towns. The flags with names are for the field.
enum ChCliOwnFlags : uint32_t { kOwnShowsCostume = 0x10, kOwnShowsCostumeHead = 0x40 };
uint32_t ChCliGetOwnFlags();
bool ChCliGetOwnFlagBit(uint32_t bit);
struct ChCliOwnFlagsChange {
    uint32_t mask, flags;
};
constexpr UiEventCode<ChCliOwnFlagsChange> kChCliOwnFlagsChanged{0x1000006B};

// How many foes of the area are beaten, and how many remain.
uint32_t ChCliGetBeatenFoes();
uint32_t ChCliGetRemainingFoes();
struct ChCliFoeCount {
    uint32_t beaten, remaining;
};
constexpr UiEventCode<ChCliFoeCount> kChCliFoeCountChanged{0x1000006C};

// Titles. The points of a track lead to one title after another.
// kTitleInTenths: the points are tenths. kTitleAgainstLimit: the points are shown as "12 out of 50".
enum ChCliTitleFlags : uint32_t { kTitleInTenths = 0x1, kTitleAgainstLimit = 0x2 };
struct ChCliTitleTrack {
    enum Word {
        kFlags,
        kPoints,
        kTitle,
        kThreshold,  // the points that the current title needs
        kNextTitle,
        kNextThreshold,  // 0xFFFFFFFF: there is no next title
        kRankCount,
        kFirstShownTitle,
        kWords
    };
    std::array<uint32_t, kWords> words;
    std::u16string pointsText;      // the points so far, as a coded string
    std::u16string nextPointsText;  // the points that the next title needs, as a coded string

    uint32_t Value() const { return words[kPoints]; }
    uint32_t Title() const { return words[kTitle]; }
    uint32_t RankCount() const { return words[kRankCount]; }
};
struct ChCliTitleName {
    uint32_t flags;
    uint32_t rank;
    std::u16string name;  // a coded string
};
std::optional<uint32_t> ChCliTitleTrackEnumNext(uint32_t& cursor);  // skips tracks without points
const ChCliTitleTrack& ChCliGetTitleTrack(uint32_t track);
CodedString ChCliTitleTrackPointsText(uint32_t track);
CodedString ChCliTitleTrackNextText(uint32_t track);  // the points that the next title needs
uint32_t ChCliTitleTrackValue(uint32_t track);
const ChCliTitleName& ChCliGetTitleName(uint32_t title);
CodedString ChCliGetTitleLabel(uint32_t title, uint32_t gender, bool withRank);
CodedString ChCliTitleRankText(uint32_t flags, uint32_t value);  // also for the points of a track
constexpr UiEventCode<uint32_t> kChCliTitleTrackChanged{0x10000065};

// The maps whose goal or bonus was reached, in normal or in hard mode, and those that are unlocked or cleared. Each
// function returns one bit for each map.
const BitArray& ChCliGetMapGoalBits();
const BitArray& ChCliGetMapBonusBits();
const BitArray& ChCliGetMapHardGoalBits();
const BitArray& ChCliGetMapHardBonusBits();
const BitArray& ChCliGetMapUnlockedBits();
const BitArray& ChCliGetMapClearedBits();
uint32_t ChCliMapBitsGet(uint32_t map);  // 2 for the goal, plus 1 for the bonus
uint32_t ChCliMapHardBitsGet(uint32_t map);
struct ChCliMapUnlock {
    uint32_t map;
    bool isAnnounced;  // the player sees a message about it
};
constexpr UiEventCode<ChCliMapUnlock> kChCliMapUnlocked{0x100000BF};
constexpr UiEventCode<> kChCliMapBitsChanged{0x100000C4};

// What has been explored of the map: one bit per cell, row by row.
struct ChCliGridSize {
    uint32_t width, height;
};
ChCliGridSize ChCliGetGridSize();
std::span<const uint32_t> ChCliGetGridBits();
constexpr UiEventCode<> kChCliExplored{0x1000008D};

// Markers on the compass and the maps.
struct MapMarker {
    uint32_t id;
    AgLocation location;
    uint32_t team;
    uint32_t flags;  // where the marker is shown
    uint32_t iconFile;
    std::u16string label;  // a coded string
};
const MapMarker* ChCliGetMapMarker(uint32_t id);
const MapMarker* ChCliMapMarkerEnumNext(uint32_t& cursor);
constexpr UiEventCode<uint32_t> kChCliMapMarkerChanged{0x1000008E};

// Drawings and pings on the compass.
struct ChCliCompassPoint {
    int32_t x, y;  // signed 16-bit values
    bool operator==(const ChCliCompassPoint&) const = default;
};
struct ChCliCompassStroke {
    PlayerNumber player;
    uint32_t stroke;  // the number of the line
    std::span<const ChCliCompassPoint> points;
};
struct ChCliCompassPing {
    ChCliCompassPoint point;
    uint32_t colour;
};
constexpr UiEventCode<ChCliCompassStroke> kChCliCompassDrawn{0x1000009B};
constexpr UiEventCode<ChCliCompassPing> kChCliCompassPinged{0x1000009C};

// A table of scores, with three values in each cell.
std::optional<uint32_t> ChCliScoreColumnEnumNext(uint32_t& cursor);         // skips empty columns
std::vector<int32_t> ChCliScoreColumnGet(uint32_t column, uint32_t value);  // `value`: which of the three, from 0
constexpr UiEventCode<> kChCliScoresSet{0x10000157};
constexpr UiEventCode<uint32_t> kChCliScoreRowAdded{0x10000158};  // the new number of rows
