// The character client: all that the server has told about the players and other characters of this map.
//
//     if (AgentId own = ChCliGetOwnAgentId()) TextDecode(ChCliAgentGetNameText(own), ShowName, label);
//     listener.Listen(kChCliMoraleChanged, [](const ChCliAgentValue& morale) { ... });
//
// This header tells who is who. The other topics have theirs:
//     ChCliSkills.h     attributes, skill bars, skills owned, effects
//     ChCliHeroes.h     heroes and pets
//     ChCliProgress.h   quests, balances, titles, the explored map, markers, scores
//     ChCliDialog.h     chat lines, speech, announcements, vendors
//     ChCliRequests.h   what the player does
//
// The server may take anything away at any time, so getters answer for what they don't know with 0, null or an empty
// record. What they return lives until the next message. An `EnumNext` begins with a cursor of 0 and ends with null.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "Client/CharData.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void ChCliRegister();
void ChCliReset();  // the map is left

struct ChCliAgentValue {
    AgentId agent;
    uint32_t value;
};

// An agent shows a character: a player, or one of the NPCs that the server has described.
using PlayerNumber = uint32_t;  // 0: none
using OwnerCode = uint32_t;
constexpr OwnerCode kOwnerNpc = 0x20000000, kOwnerPlayer = 0x30000000;  // plus its number
constexpr uint32_t OwnerNumber(OwnerCode code) { return code & 0x0FFFFFFF; }
constexpr bool OwnerIsNpc(OwnerCode code) { return code - OwnerNumber(code) == kOwnerNpc; }
constexpr bool OwnerIsPlayer(OwnerCode code) { return code - OwnerNumber(code) == kOwnerPlayer; }

enum ChCliCharFlags : uint32_t {
    kCharLeavesCorpse = 0x8,  // all players do
    kCharHenchman = 0x10,
    kCharHero = 0x20,
    kCharSecondMarker = 0x40,  // which of a marker's models it bears
    kCharThirdMarker = 0x80,
    kCharMinion = 0x100,
    kCharBystander = 0x200,
    kCharForArena = 0x800,
    kCharNeverTurns = 0x1000,
    kCharSpirit = 0x4000,
};
struct ChCliCharRecord {
    uint32_t modelFile, skinFile;  // of an NPC
    uint32_t modelWord;            // from the lowest byte: hue, saturation, lightness, size in percent
    AppearanceWord appearance;
    uint32_t flags;
    uint32_t primary, secondary;  // professions
    uint32_t level;               // of an NPC, unless the agent has its own
};
struct ChCliNpcRecord : ChCliCharRecord {
    std::u16string name;  // coded
    std::vector<uint32_t> composites;
};
const ChCliCharRecord& ChCliAgentGetOwnerRecord(OwnerCode code);

// Players.
AgentId ChCliGetOwnAgentId();
AgentId ChCliPlayerGetAgentId(PlayerNumber player);
const ChCliCharRecord& ChCliPlayerGetCharRecord(PlayerNumber player);
CodedString ChCliPlayerGetNameText(PlayerNumber player);
const char16_t* ChCliPlayerGetName(PlayerNumber player);  // plain; still known when the player has left
PlayerNumber ChCliPlayerFindByName(const char16_t* name);
uint32_t ChCliPlayerGetTitle(PlayerNumber player);  // for ChCliGetTitleName
bool ChCliOwnIsForArena();

struct ChCliPlayerGroup {
    PlayerNumber leader;
    uint32_t kind;
    std::vector<PlayerNumber> members;
};
const ChCliPlayerGroup& ChCliPlayerGetGroupBlock(PlayerNumber player);  // the one that the player is in

struct ChCliPlayerTitle {
    PlayerNumber player;
    uint32_t title;
};
constexpr UiEventCode<PlayerNumber> kChCliPlayerGroupChanged{0x10000048};
constexpr UiEventCode<ChCliPlayerTitle> kChCliPlayerTitleChanged{0x10000064};

// The own character.
constexpr UiEventCode<> kChCliInitReporting{0x10000013};  // all is there to show the game
constexpr UiEventCode<PlayerNumber> kChCliOwnCharacterSet{0x10000021};
Vec2 ChCliOwnGetFacing();        // as it is wanted
bool ChCliOwnRecentlySourced();  // it has attacked somebody a moment ago
bool ChCliOwnIsHeld();
AgentId ChCliGetCreatedAgent();  // the character that is being created

// Agents.
const ChCliCharRecord& ChCliAgentGetCharRecord(AgentId agent);  // of what it is turned into, if it is
const ChCliCharRecord& ChCliAgentGetBaseCharRecord(AgentId agent);
CodedString ChCliAgentGetNameText(AgentId agent);
uint32_t ChCliAgentGetModelWord(AgentId agent);
uint32_t ChCliAgentGetLevel(AgentId agent);
const uint32_t* CharCliCharacterEnumCompositeData(AgentId agent, uint32_t& cursor);  // the pieces that an NPC shows

enum ChCliAllegiance : uint32_t {
    kAllegianceAlly = 1,
    kAllegianceAnimal,
    kAllegianceHostile,
    kAllegianceNeutral,
    kAllegianceMinion,
    kAllegianceBystander,
};
ChCliAllegiance ChCliAgentGetAllegiance(AgentId agent);

// With an appearance of its own, an agent has a player's body, dressed in five pieces that are no items.
constexpr uint32_t kChCliPieces = 5;
AppearanceWord ChCliAgentGetAppearanceOverride(AgentId agent);
uint32_t ChCliAgentGetItemWord(AgentId agent, uint32_t piece);  // the composite, and its tint in the upper half
uint32_t ChCliAgentGetColourWord(AgentId agent, uint32_t piece);

uint32_t ChCliAgentGetViewSlotItem(AgentId agent, uint32_t viewSlot);
uint32_t ChCliAgentGetBundle(AgentId agent);                    // the item that it carries in both hands
constexpr UiEventCode<AgentId> kChCliAgentDressed{0x10000007};  // the views post it for each new character, too
constexpr UiEventCode<ChCliAgentValue> kChCliBundleTaken{0x10000031};
constexpr UiEventCode<AgentId> kChCliBundleDropped{0x10000032};

// How they are.
enum ChCliStatus : uint32_t {
    kStatusBleeding = 0x1,
    kStatusAiling = 0x2,  // from any condition
    kStatusCorpseUsed = 0x4,
    kStatusLimps = 0x8,
    kStatusDead = 0x10,
    kStatusDeeplyWounded = 0x20,  // it lacks a fifth of its health
    kStatusPoisoned = 0x40,
    kStatusBlessed = 0x80,
    kStatusRooted = 0x100,
    kStatusHasSign = 0x200,
    kStatusDrained = 0x400,
    kStatusCursed = 0x800,
    kStatusLurks = 0x1000,
    kStatusSits = 0x2000,  // it sits
    kStatusCrouches = 0x4000,
    kStatusWeaponSpell = 0x8000,     // it sheathes the weapon, whose place in the hand a model takes
    kStatusHeldObject = 0x00FF0000,  // a number: what it holds in place of its weapons
    kStatusWeaponForm = 0x7F000000,  // a number: what has become of them
    kStatusHolds = kStatusHeldObject | kStatusWeaponForm,
};
struct ChCliPoolValues {
    float energy, energyLimit, health;
};
ChCliPoolValues ChCliAgentGetPools(AgentId agent);  // at the server's time
int32_t ChCliMoraleGet(AgentId agent);              // in percent
int32_t ChCliAgentGetDisplayValue(AgentId agent);
constexpr UiEventCode<ChCliAgentValue> kChCliInstantSkillUsed{0x10000025};
constexpr UiEventCode<ChCliAgentValue> kChCliDisplayValueChanged{0x10000046};
constexpr UiEventCode<ChCliAgentValue> kChCliMoraleChanged{0x10000047};

// Those who are listed with a party.
bool ChCliIsMinion(AgentId agent);
const ChCliNpcRecord& ChCliMinionGetNpcRecord(AgentId agent);
AgentId ChCliPartyListEnumNext(uint32_t& cursor);
struct ChCliAgentText {
    AgentId agent;
    CodedString text;
};
constexpr UiEventCode<ChCliAgentText> kChCliMinionRenamed{0x1000001E};
constexpr UiEventCode<AgentId> kChCliPartyListJoined{0x10000036};
constexpr UiEventCode<AgentId> kChCliPartyListLeft{0x10000037};

// For an observer: the tags of the sides, by how many of them are near what is watched. Posted every few seconds.
void ChCliObserverRank();
constexpr UiEventCode<std::span<const uint32_t>> kChCliSidesRanked{0x1000010B};
