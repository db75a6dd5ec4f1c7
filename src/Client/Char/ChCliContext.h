// The state of the character client, and the functions that its files share. Each file has a table of the messages that
// it handles.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <set>

#include "Base/rtl/Owned.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Char/CharAgent.h"
#include "Client/Char/CharMsg.h"
#include "Client/CharPool.h"
#include "Client/HasRoom.h"
#include "Client/Service.h"
#include "Const/ConstSkill.h"
#include "Engine/Sound/Sound.h"
#include "Net/Client/Gc.h"

// A table whose keys are numbers that the server has chosen. Entries keep their addresses.
template <class Entry>
using ChCliTable = std::map<uint32_t, Entry>;

// Finds the next entry, from `cursor` on. Null: there are no more. An entry with the highest possible number is
// skipped, because the cursor would start from 0 again after it.
template <class Entry>
const std::pair<const uint32_t, Entry>* FindNext(const ChCliTable<Entry>& table, uint32_t& cursor) {
    const auto next = table.lower_bound(cursor);
    if (next == table.end() || next->first == ~0u) return nullptr;
    cursor = next->first + 1;
    return &*next;
}
template <class Entry>
const Entry* EnumNext(const ChCliTable<Entry>& table, uint32_t& cursor) {
    const auto* next = FindNext(table, cursor);
    return next ? &next->second : nullptr;
}

inline const char16_t* TextOrNull(const std::u16string& text) { return text.empty() ? nullptr : text.c_str(); }

struct ChCliPlayer {
    AgentId agent;
    ChCliCharRecord record;
    std::u16string nameText;  // a coded string
    std::u16string name;      // plain text
    PlayerNumber leader;
    uint32_t title;
    ChCliPlayerGroup group;  // the group that this player leads
};

// Values that the server has set for a single agent. They override those of the player or NPC that the agent stands
// for.
struct ChCliAgentEntry {
    AppearanceWord appearance;
    std::array<uint32_t, kChCliPieces> itemWords, colourWords;
    uint32_t level;
    uint32_t colourAndSize;
    std::optional<std::u16string> name;
};

struct ChCliMinion {
    uint32_t ownerKey;  // the key with which MsCliMemberFind finds the owner's parties
    OwnerCode npc;
};

struct AgentPools {
    RegenPool energy, energyLimit, health;
    uint32_t status = 0;
};

struct AttribChange {
    uint32_t id, attribute;
    int32_t ranks, points;  // added; negative: taken away
};
// `entries` and `points` are the server's values, with the pending changes applied.
struct AttribRecord {
    std::array<AttribEntry, kConstAttributes> entries;
    std::set<uint32_t> owned;          // the attributes that the agent has
    std::deque<AttribChange> pending;  // not acknowledged by the server yet
    std::vector<uint32_t> freeIds;     // ids of acknowledged changes, to be used again
    uint32_t nextId;
    int32_t points, pointTotal;
};
struct ProfessionRecord {
    uint32_t primary = kConstProfessions, secondary = kConstProfessions;  // 0: none; kConstProfessions: not known
    uint32_t secondaryBits = 0;
    bool flag = false;  // see ProfessionGetFlag
};

struct SkillBarSlot {
    SkillCopy skill;
    uint32_t adrenaline, shownAdrenaline;  // a gain is shown only after the blow that brought it
    uint32_t rechargeEnd;                  // by TimeGetMs; 0: the skill is ready
    bool isOff;
};
struct SkillBar {
    AgentId agent;
    std::array<SkillBarSlot, kSkillBarSlots> slots;
    std::map<SkillCopy, uint32_t> pendingUses;  // how many uses of each skill the server hasn't answered yet
    std::optional<uint32_t> activeSlot;
};

struct BuffState {
    ChCliTable<BuffSourceEntry> caused;
    ChCliTable<BuffTargetEntry> suffered;
};

struct ExploredGrid {
    ChCliGridSize size;
    std::vector<uint32_t> bits;
};

struct ObserverRanking final : AgTimerEntry {
    void OnDue() override {
        Cancel();
        ChCliObserverRank();
    }

    AgentId agent = 0;
    uint32_t marker = 0;
};

// What is forgotten when the player leaves the map.
struct ChCliMapState {
    ChCliTable<ChCliPlayer> players;
    ChCliTable<ChCliNpcRecord> npcs;
    ChCliTable<ChCliAgentEntry> agents;
    ChCliTable<ChCliMinion> minions;
    std::set<AgentId> partyList;
    ChCliTable<AgentPools> pools;
    ChCliTable<int32_t> morale, displayValues;
    ObserverRanking observer;

    PlayerNumber ownPlayer = 0;
    CharAgent* own = nullptr;
    uint32_t ownAllegiance = 0;  // a tag, like AgGetAgentAllegiance
    std::u16string ownNameText;
    AgLocation reportedLocation = kAgNowhere;  // the last stop that was reported; the same place isn't reported twice

    // Values for the agents' views. Some messages only set a value here, and the next message uses it.
    bool isWithoutViews = false;  // events aren't passed on to the views
    struct {
        uint32_t flags, variant, emote, rankEmote, titleEmote;
    } nextAnimation = {};
    uint32_t skillOfNextHealthChange = 0;
    AgentId createdAgent = 0;
    std::set<uint32_t> requestedFiles;
    std::vector<Owned<HSound>> sounds;

    ChCliTable<AttribRecord> attributes;
    ChCliTable<ProfessionRecord> professions;
    ChCliTable<SkillBar> bars;
    std::deque<AgentId> adrenalineToShow;
    BitArray skillsOwned;
    ChCliTable<uint32_t> skillCopiesOwned;  // only for skills with more than one copy
    ChCliTable<BuffState> buffs;

    ChCliTable<HeroData> heroPool;
    ChCliTable<HeroEntry> heroes;
    ChCliTable<PetRecord> pets;
    AgLocation partyFlag = kAgNowhere;

    ChCliTable<ChCliQuest> quests;
    uint32_t currentQuest = 0;
    std::vector<ChCliReward> rewards;  // for the next completed mission
    std::optional<ChCliStatsRecord> stats;
    std::array<int32_t, kBalances> balances = {}, shownBalances = {};
    bool hasNewBalances = false;                           // ShowBalances will soon update shownBalances
    uint32_t ownValue = 0, ownCampaign = 0, ownFlags = 0;  // ownValue: see ChCliGetOwnValue
    bool hidesOwnGuildTag = false;
    ChCliFoeCount foeCount = {};
    ChCliTable<ChCliTitleTrack> titleTracks;
    ChCliTable<MapMarker> markers;
    struct {
        ChCliGridSize size;
        uint32_t missing;  // bytes that are still to come
        std::vector<uint8_t> bytes;
    } arrivingGrid = {};
    std::vector<uint32_t> arrivingScores;                              // received, but not in the table yet
    std::array<std::vector<std::array<int32_t, 3>>, 32> scoreColumns;  // three values in each row
    uint32_t scoreRows = 0;

    std::u16string line, speech;  // the pieces received so far
    std::vector<ChCliNotice> notices;
    ChCliTable<ChCliObjective> objectives;
    std::vector<uint32_t> firstList, secondList;  // the received parts of the lists for the next window
};

// What a character has done and explored. This is kept when the player leaves the map.
struct ChCliDeeds {
    struct Missions {
        BitArray goals, bonuses;  // the maps whose goal or bonus was reached
    };
    GcId character = {};
    BitArray questsDone;
    Missions normalMode, hardMode;
    BitArray mapsUnlocked, mapsCleared;
    ExploredGrid explored = {};
};

struct ChCliContext {
    ChCliContext();

    std::unique_ptr<ChCliMapState> map = std::make_unique<ChCliMapState>();
    ChCliTable<CharAgent> records;  // the characters, by agent; destroyed with their agents

    ChCliDeeds deeds;
    ChCliTable<ChCliTitleName> titleNames;
    std::array<uint32_t, 4> standingMax = {};  // of standings 1 to 4
    AgentId vendor = 0;
    bool isVendorNew = false;  // no window has been opened for this vendor yet
};

ChCliContext& ChCli();
inline ChCliMapState& ChCliMap() { return *ChCli().map; }
ChCliDeeds& ChCliOwnDeeds();

void ChCliPlayersRegister();
void ChCliEventsRegister();
void ChCliLooksRegister();
void ChCliObserverRegister();
void ChCliAttributesRegister();
void ChCliSkillBarsRegister();
void ChCliSkillsOwnedRegister();
void ChCliBuffsRegister();
void ChCliHeroesRegister();
void ChCliQuestsRegister();
void ChCliOwnStateRegister();
void ChCliWorldMapRegister();
void ChCliScoresRegister();
void ChCliTextsRegister();
void ChCliVendorsRegister();

bool ChCliIsInTown();
bool ChCliIsInField();
void HeroSetLevel(AgentId agent, uint32_t level);
void CompanionAgentRemove(AgentId agent);
void SkillBarReplaceSkill(SkillCopy old, uint32_t skill);
