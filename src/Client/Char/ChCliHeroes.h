// Companions: the heroes that the player can choose, the heroes in the party, and the pets of all players.
#pragma once

#include "Client/Char/ChCli.h"

// A hero that the player can choose.
struct HeroData {
    uint32_t hero;
    AgentId agent;  // 0: not in the party
    uint32_t level;
    uint32_t primary, secondary;  // professions
    uint32_t modelFile, skinFile;
    bool isFemale;
    bool isDisabled;

    // A mercenary has the looks and the name of one of the player's characters.
    AppearanceWord appearance;  // 0: not a mercenary
    std::array<uint32_t, kChCliPieces> itemWords, colourWords;
    std::u16string name;
};
const HeroData* ChCliHeroDataFind(uint32_t hero);
const HeroData* ChCliHeroDataEnumNext(uint32_t& cursor);
uint32_t ChCliHeroDataCount();
bool ChCliHeroIsDisabled(uint32_t hero);

// These give the hero the looks of the player's character, or take them away. In towns, the hero also leaves the party.
// `chatter` is the hero's way of talking.
void ChCliHeroLookSet(uint32_t hero, uint32_t chatter);
void ChCliHeroLookClear(uint32_t hero);

constexpr UiEventCode<HeroData> kChCliHeroDataAdded{0x10000039};
constexpr UiEventCode<HeroData> kChCliHeroDisabled{0x1000003C};
constexpr UiEventCode<HeroData> kChCliHeroEnabled{0x1000003D};
constexpr UiEventCode<HeroData> kChCliHeroSkinChanged{0x1000003E};

// A hero in the party.
struct HeroEntry {
    uint32_t hero;
    AgentId agent;
    uint32_t inventory;
    uint32_t behaviour;            // see ChCliSetCompanionBehaviour
    AgLocation flag = kAgNowhere;  // where the hero waits; kAgNowhere: no flag
    AgentId target = 0;            // the only foe that the hero fights; 0: any
};
const HeroEntry* ChCliHeroFindByAgent(AgentId agent);
const HeroEntry* ChCliHeroEnumNext(uint32_t& cursor);
uint32_t ChCliHeroCount();
AgLocation ChCliGetPartyFlag();  // the flag for all heroes

constexpr UiEventCode<HeroEntry> kChCliHeroActivated{0x10000038};
constexpr UiEventCode<HeroEntry> kChCliHeroBehaviourChanged{0x1000003A};
constexpr UiEventCode<HeroEntry> kChCliHeroDeactivated{0x1000003B};
constexpr UiEventCode<HeroEntry> kChCliHeroTargetChanged{0x1000003F};
constexpr UiEventCode<HeroEntry> kChCliHeroFlagMoved{0x1000009D};
constexpr UiEventCode<AgLocation> kChCliPartyFlagMoved{0x1000009E};

struct PetRecord {
    AgentId agent, owner;
    std::u16string name;           // a coded string
    uint32_t modelFile, skinFile;  // for the pet's picture
    uint32_t behaviour;            // see ChCliSetCompanionBehaviour
    AgentId target = 0;            // the only foe that the pet fights; 0: any
};
const PetRecord* ChCliPetGetInfo(AgentId pet);
const PetRecord* ChCliPetEnumNext(uint32_t& cursor);

constexpr UiEventCode<PetRecord> kChCliPetAdded{0x10000049};
constexpr UiEventCode<AgentId> kChCliPetRemoved{0x1000004A};
constexpr UiEventCode<PetRecord> kChCliPetBehaviourChanged{0x1000004B};
constexpr UiEventCode<PetRecord> kChCliPetTargetChanged{0x1000004C};
constexpr UiEventCode<AgentId> kChCliPetRenamed{0x100000AA};
