// The entries of the start menu (GmApi.h): when they are shown and enabled, and their texts.
#include "Client/Char/ChCliProgress.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmWindowPrefs.h"

namespace {

// An entry is visible or enabled if all of its conditions for that are met.
enum Condition : uint32_t {
    kShownInField = 0x10,
    kShownInTown = 0x200,
    kShownObserving = 0x100,
    kShownPlaying = 0x80,
    kEnabledInTown = 0x400,
    kEnabledPlaying = 0x40,
    kEnabledOutsideHall = 0x4,
    kEnabledWithPartySearch = 0x1000,
    kEnabledWithScores = 0x2000,
    kEnabledWithOwnGear = 0x8,
};
constexpr uint32_t kOwnThings = kEnabledPlaying | kEnabledWithOwnGear;
constexpr TextId kTextSealedDeck = 78943;

// By GmStartMenuEntry: conditions, command, text, preference for the shortcut, icon.
constexpr GmStartMenuEntryDesc kEntries[] = {
    {kOwnThings, kCmdAllBags, 843, kGmPrefShortcut, 2},
    {kOwnThings, kCmdAttributes, 844, kGmPrefShortcut + 1, 0},
    {kEnabledPlaying, kCmdDeckBuilder, 35893, kGmPrefShortcut + 2, 3},
    {0, kCmdLogOut, 846, kGmPrefShortcut + 3, 9},
    {0, kCmdFriends, 847, kGmPrefShortcut + 4, 8},
    {0, kCmdGuild, 848, kGmPrefShortcut + 5, 7},
    {0, kCmdHelp, 69098, kGmPrefShortcut + 6, 17},
    {kOwnThings, kCmdInventory, 849, kGmPrefShortcut + 7, 1},
    {0, kCmdWorldMap, 850, kGmPrefShortcut + 8, 6},
    {kEnabledOutsideHall, kCmdMapWindow, 851, kGmPrefShortcut + 9, 12},
    {kShownPlaying | kEnabledInTown, kCmdObserve, 852, kGmPrefShortcut + 10, 14},
    {kShownObserving, kCmdObserve, 853, kGmPrefShortcut + 10, 15},
    {0, kCmdOptions, 854, kGmPrefShortcut + 11, 11},
    {kShownInField, kCmdParty, 855, kGmPrefShortcut + 12, 13},
    {kShownInTown | kEnabledWithPartySearch, kCmdParty, 47732, kGmPrefShortcut + 12, 13},
    {kEnabledPlaying, kCmdQuestLog, 856, kGmPrefShortcut + 14, 5},
    {kEnabledWithScores, kCmdScoreChart, 1151, kGmPrefShortcut + 15, 10},
};
static_assert(std::size(kEntries) == kGmEntryNone);

struct Test {
    Condition condition;
    bool isMet;
};
bool Passes(GmStartMenuEntry entry, std::initializer_list<Test> tests) {
    const uint32_t conditions = GmStartMenuEntryGet(entry).conditions;
    return std::ranges::all_of(tests, [=](const Test& test) { return test.isMet || !(conditions & test.condition); });
}

}  // namespace

const GmStartMenuEntryDesc& GmStartMenuEntryGet(GmStartMenuEntry entry) {
    EdCheck(entry < kGmEntryNone);
    return kEntries[entry];
}

bool GmStartMenuEntryVisible(GmStartMenuEntry entry) {
    return Passes(entry, {{kShownInField, MsCliGetInstanceType() == kInstanceField},
                          {kShownInTown, MsCliGetInstanceType() == kInstanceTown},
                          {kShownObserving, MsCliIsObserving()},
                          {kShownPlaying, !MsCliIsObserving()}});
}

bool GmStartMenuEntryEnabled(GmStartMenuEntry entry) {
    const bool isInField = MsCliGetInstanceType() == kInstanceField;
    const bool isMatch = isInField && MsCliGetMapFlags() & kMapIsPvp;
    uint32_t cursor = 0;
    const bool hasScores = isMatch || ChCliScoreColumnEnumNext(cursor);
    return Passes(entry, {{kEnabledInTown, MsCliGetInstanceType() == kInstanceTown},
                          {kEnabledPlaying, !MsCliIsObserving()},
                          {kEnabledOutsideHall, MsCliGetMapType() != kMapTypeGuildHall},
                          {kEnabledWithPartySearch, !(MsCliGetMapFlags() & kMapHasNoPartySearch)},
                          {kEnabledWithScores, hasScores},
                          {kEnabledWithOwnGear, !(isInField && MsCliMapGivesSkills())}});
}

bool GmStartMenuEntryAvailable(GmStartMenuEntry entry) {
    return GmStartMenuEntryVisible(entry) && GmStartMenuEntryEnabled(entry) &&
           (entry != kGmEntryPartySearch || PyCliGetOwnPartyId());
}

CodedString GmStartMenuEntryText(GmStartMenuEntry entry) {
    const bool isSealed = entry == kGmEntryDeckBuilder && MsCliMapGivesSkills();
    return TextEncodeId(isSealed ? kTextSealedDeck : GmStartMenuEntryGet(entry).text);
}

bool GmCommandIsAvailable(uint32_t command) {
    bool hasEntry = false;
    for (uint32_t entry = 0; entry < kGmEntryNone; ++entry) {
        if (kEntries[entry].command != command) continue;
        if (GmStartMenuEntryAvailable(GmStartMenuEntry(entry))) return true;
        hasEntry = true;
    }
    return !hasEntry;
}
