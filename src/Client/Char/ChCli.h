// The character client: everything that the server has reported about the players and other characters on this map.
//
//     if (AgentId own = ChCliGetOwnAgentId()) TextDecode(ChCliAgentGetNameText(own), ShowName, label);
//     listener.Listen(kChCliMoraleChanged, [](const ChCliAgentValue& morale) { ... });
//
// This header covers who is who. The other topics have headers of their own:
//     ChCliSkills.h     attributes, skill bars, skills owned, effects
//     ChCliHeroes.h     heroes and pets
//     ChCliProgress.h   quests, balances, titles, the explored map, markers, scores
//     ChCliDialog.h     chat lines, speech, announcements, vendors
//     ChCliRequests.h   what the player does
//
// The server may remove anything at any time, so getters return 0, null or an empty record for whatever is unknown.
// Results are valid until the next message. Start an `EnumNext` with a cursor of 0; it returns 0 or null at the end.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "Client/Agent/Agent.h"
#include "Client/CharData.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void ChCliRegister();
void ChCliReset();  // when the player leaves the map

struct ChCliAgentValue {
    AgentId agent;
    uint32_t value;
};

// Each character's agent has an owner: a player, or one of the NPCs that the server has described.
using PlayerNumber = uint32_t;  // 0: none
using OwnerCode = uint32_t;
constexpr OwnerCode kOwnerNpc = 0x20000000, kOwnerPlayer = 0x30000000;  // plus the number of the NPC or player
constexpr uint32_t OwnerNumber(OwnerCode code) { return code & 0x0FFFFFFF; }
constexpr bool OwnerIsNpc(OwnerCode code) { return code - OwnerNumber(code) == kOwnerNpc; }
constexpr bool OwnerIsPlayer(OwnerCode code) { return code - OwnerNumber(code) == kOwnerPlayer; }

enum ChCliCharFlags : uint32_t {
    kCharLeavesCorpse = 0x8,  // set for all players
    kCharHenchman = 0x10,
    kCharHero = 0x20,
    kCharSecondMarker = 0x40,  // chooses the second model of the marker over this NPC
    kCharThirdMarker = 0x80,   // chooses the third model of the marker over this NPC
    kCharMinion = 0x100,
    kCharBystander = 0x200,
    kCharForArena = 0x800,  // a player's character, made for the arenas only
    kCharNeverTurns = 0x1000,
    kCharSpirit = 0x4000,
};
struct ChCliCharRecord {
    uint32_t modelFile, skinFile;  // NPCs only
    uint32_t colourAndSize;        // a byte each, from the lowest: hue, saturation, lightness, size in percent
    AppearanceWord appearance;
    uint32_t flags;
    uint32_t primary, secondary;  // professions
    uint32_t level;               // NPCs only; an agent may have a level of its own
};
struct ChCliNpcRecord : ChCliCharRecord {
    std::u16string name;  // a coded string
    std::vector<uint32_t> composites;
};
const ChCliCharRecord& ChCliAgentGetOwnerRecord(OwnerCode code);

// Players.
AgentId ChCliGetOwnAgentId();
AgentId ChCliPlayerGetAgentId(PlayerNumber player);
const ChCliCharRecord& ChCliPlayerGetCharRecord(PlayerNumber player);
CodedString ChCliPlayerGetNameText(PlayerNumber player);
const char16_t* ChCliPlayerGetName(PlayerNumber player);  // plain text; still known after the player has left
PlayerNumber ChCliPlayerFindByName(const char16_t* name);
uint32_t ChCliPlayerGetTitle(PlayerNumber player);  // for ChCliGetTitleName
bool ChCliOwnIsForArena();

struct ChCliPlayerGroup {
    PlayerNumber leader;
    uint32_t partySize;  // shown by the markers over the members
    std::vector<PlayerNumber> members;
};
const ChCliPlayerGroup& ChCliPlayerGetGroupBlock(PlayerNumber player);  // the group that the player is in

struct ChCliPlayerTitle {
    PlayerNumber player;
    uint32_t title;
};
constexpr UiEventCode<PlayerNumber> kChCliPlayerGroupChanged{0x10000048};
constexpr UiEventCode<ChCliPlayerTitle> kChCliPlayerTitleChanged{0x10000064};

// The player's character.
constexpr UiEventCode<> kChCliGameCanBeShown{0x10000013};  // everything is known, so the game can be shown
constexpr UiEventCode<PlayerNumber> kChCliOwnCharacterSet{0x10000021};
Vec2 ChCliOwnGetFacing();        // the direction that the character should face
bool ChCliOwnRecentlySourced();  // has attacked within the last few seconds
bool ChCliOwnIsHeld();           // held in place, by a knock-down for example
AgentId ChCliGetCreatedAgent();  // the character that is being created

// Agents.
const ChCliCharRecord& ChCliAgentGetCharRecord(AgentId agent);  // after a transformation, the record of the new form
const ChCliCharRecord& ChCliAgentGetBaseCharRecord(AgentId agent);
CodedString ChCliAgentGetNameText(AgentId agent);
uint32_t ChCliAgentGetModelWord(AgentId agent);  // the agent's `colourAndSize`, or that of its record
uint32_t ChCliAgentGetLevel(AgentId agent);
const uint32_t* CharCliCharacterEnumCompositeData(AgentId agent, uint32_t& cursor);  // the visible composites of an NPC

// Whose side an agent is on, from the player's point of view. This isn't the tag that AgGetAgentAllegiance returns.
enum ChCliAllegiance : uint32_t {
    kAllegianceAlly = 1,
    kAllegianceAnimal,
    kAllegianceHostile,
    kAllegianceNeutral,
    kAllegianceMinion,
    kAllegianceBystander,
};
ChCliAllegiance ChCliAgentGetAllegiance(AgentId agent);

// If the server has given an agent an appearance, the agent has a player's body, and wears five pieces of clothing that
// aren't items.
constexpr uint32_t kChCliPieces = 5;
AppearanceWord ChCliAgentGetAppearanceOverride(AgentId agent);
uint32_t ChCliAgentGetItemWord(AgentId agent, uint32_t piece);    // the composite, with its tint in the upper 16 bits
uint32_t ChCliAgentGetColourWord(AgentId agent, uint32_t piece);  // the piece's dye

uint32_t ChCliAgentGetViewSlotItem(AgentId agent, uint32_t viewSlot);  // an EquipSlot
uint32_t ChCliAgentGetBundle(AgentId agent);  // the item that the agent carries in both hands; 0: none
constexpr UiEventCode<AgentId> kChCliAgentDressed{0x10000007};  // also posted by the views for each new character
constexpr UiEventCode<ChCliAgentValue> kChCliBundleTaken{0x10000031};  // the value is the item
constexpr UiEventCode<AgentId> kChCliBundleDropped{0x10000032};

// Status, energy, health and morale.
enum ChCliStatus : uint32_t {
    kStatusBleeding = 0x1,
    kStatusAiling = 0x2,  // has any condition
    kStatusCorpseUsed = 0x4,
    kStatusLimps = 0x8,
    kStatusDead = 0x10,
    kStatusDeeplyWounded = 0x20,  // has a fifth less health
    kStatusPoisoned = 0x40,
    kStatusBlessed = 0x80,
    kStatusRooted = 0x100,
    kStatusHasSign = 0x200,  // a sign is attached to the character's model
    kStatusDrained = 0x400,  // gives the health bar a colour of its own
    kStatusCursed = 0x800,
    kStatusLurks = 0x1000,  // lies in wait
    kStatusSits = 0x2000,
    kStatusCrouches = 0x4000,
    kStatusWeaponSpell = 0x8000,     // a spell on the weapon, which replaces its model
    kStatusHeldObject = 0x00FF0000,  // not a flag, but a number: the object that the character holds instead of weapons
    kStatusWeaponForm = 0x7F000000,  // not a flag, but a number: the form that the character's weapons have taken
    kStatusHolds = kStatusHeldObject | kStatusWeaponForm,
};
struct ChCliEnergyAndHealth {
    float energy, energyLimit, health;  // energy above the limit is lost with the next gain or loss
};
ChCliEnergyAndHealth ChCliAgentGetEnergyAndHealth(AgentId agent);  // at the current server time
int32_t ChCliMoraleGet(AgentId agent);                             // in percent
int32_t ChCliAgentGetDisplayValue(AgentId agent);  // a count that is shown beside the character's effects
constexpr UiEventCode<ChCliAgentValue> kChCliInstantSkillUsed{0x10000025};  // the value is the skill
constexpr UiEventCode<ChCliAgentValue> kChCliDisplayValueChanged{0x10000046};
constexpr UiEventCode<ChCliAgentValue> kChCliMoraleChanged{0x10000047};

// Minions, and the agents in the party list.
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

// For observers: ranks the sides by how many of their characters are near the agent or marker that the observer
// watches, and posts the result. Repeats this every few seconds.
void ChCliObserverRank();
// The sides' allegiance tags, the highest rank first.
constexpr UiEventCode<std::span<const uint32_t>> kChCliSidesByInterest{0x1000010B};
