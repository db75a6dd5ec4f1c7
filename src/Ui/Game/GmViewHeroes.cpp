// The commanders of heroes and pets.
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstSkill.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Heroes/GmCommander.h"
#include "View/Stage/AvSelect.h"

namespace {

constexpr uint32_t kCommanderFlags = kGmFixed | kUiDlgKeepsEscape | kUiDlgIsNarrow;
// The heroes' slots are in two groups, because their key commands aren't consecutive.
constexpr uint32_t kFirstHeroCount = 3, kOtherHeroCount = kPartyMostHeroes - kFirstHeroCount;

GmWindowDesc Hero(uint32_t slot, const char16_t* name, uint32_t command) {
    return {GmNth(kGmHeroCommander, slot),
            GmHeroCommanderProc,
            name,
            kCommanderFlags,
            kGmRemembered,
            kTextNone,
            command,
            kGmEntryNone,
            GmHeroCommanderGetWindowPref(slot)};
}
// `n` is 0 for the pet of the player's character, and 1 plus the hero's slot for a hero's pet.
GmWindowDesc Pet(uint32_t n, const char16_t* name, uint32_t command, uint32_t preference) {
    return {GmNth(kGmPetCommander, n),
            GmPetCommanderProc,
            name,
            kCommanderFlags,
            kGmPassing,
            kTextNone,
            command,
            kGmEntryNone,
            preference};
}

// Heroes. All windows use the notices below to open and close commanders, and so does this file.
template <class Action>
void WithCommander(uint32_t hero, Action action) {
    if (const GmHeroSlot* entry = GmContextFindHero(hero)) action(GmNth(kGmHeroCommander, entry->slot));
}
void SetCommanderAgent(uint32_t hero) {
    WithCommander(hero, [&](GmChild window) { GmViewSend(window, GmHeroCommanderSetAgent, GmHeroGetAgent(hero)); });
}
void OpenHero(uint32_t hero) {
    WithCommander(hero, [](GmChild window) { GmViewOpenWindow(window); });
    SetCommanderAgent(hero);
}
void CloseHero(uint32_t hero) { WithCommander(hero, GmViewCloseWindow); }
void ToggleHero(uint32_t hero) {
    WithCommander(hero, [&](GmChild window) {
        if (GmViewGet(window))
            CloseHero(hero);
        else
            OpenHero(hero);
    });
}
template <uint32_t FirstSlot>
void OnHeroKey(GmKey key) {
    if (const GmHeroSlot* entry = GmHeroCommanderGetBySlot(FirstSlot + key.index))
        FrameBroadcast(kGmToggleHeroCommander, entry->hero);
}

// Does the same as a click on the skill in the hero's bar: switches it on or off, cancels it, or uses it.
void OnHeroSkillKey(GmKey key) {
    const GmHeroSlot* entry = GmHeroCommanderGetBySlot(key.index / kSkillBarSlots);
    const AgentId hero = entry ? GmHeroGetAgent(entry->hero) : 0;
    const uint32_t slot = key.index % kSkillBarSlots;
    if (!hero || !ChCliGetSkillBarSkill(hero, slot).skill) return;
    if (GmViewIsSelectKeyHeld())
        ChCliHeroToggleSkill(hero, slot);
    else if (ChCliSkillBarSlotIsActive(hero, slot))
        ChCliSkillRequestUse(hero, slot);  // cancels the skill, despite its name
    else
        ChCliSkillRequestUseOn(hero, slot, AvSelectGetTarget());
}

void FollowParty() {
    GmHeroCommanderSync();
    // GmViewCloseWindow would also keep the windows from opening for the next heroes in these slots.
    for (uint32_t slot = 0; slot < kPartyMostHeroes; ++slot)
        if (!GmHeroCommanderGetBySlot(slot)) GmViewDestroy(GmNth(kGmHeroCommander, slot));
}
void OnHeroJoined(const WithParty<PartyClient::Hero>& joined) {
    if (joined.party == kPartyOwn && joined.entry.owner == MsCliGetPlayerNumber())
        GmHeroCommanderOnHeroAdded(joined.entry.hero);
}
void OnHeroLeft(const PartyHeroLeft& left) {
    if (left.party != kPartyOwn || left.owner != MsCliGetPlayerNumber()) return;
    FrameBroadcast(kGmCloseHeroCommander, left.hero);  // while the hero still has a slot
    GmHeroCommanderOnHeroRemoved(left.hero);
}

// Pets.
void OpenPet(AgentId agent) {
    const PetRecord* pet = ChCliPetGetInfo(agent);
    if (!pet) return;
    if (pet->owner == ChCliGetOwnAgentId()) {
        GmViewOpenWindow(kGmPetCommander, &agent);
        return;
    }
    const HeroEntry* owner = ChCliHeroFindByAgent(pet->owner);
    if (const GmHeroSlot* entry = owner ? GmContextFindHero(owner->hero) : nullptr)
        GmViewOpenWindow(GmNth(kGmHeroPetCommander, entry->slot), &agent);
}
void ClosePet(AgentId agent) {
    for (uint32_t n = 0; n <= kPartyMostHeroes; ++n)
        if (GmViewSend(GmNth(kGmPetCommander, n), GmPetCommanderGetAgent) == agent)
            GmViewCloseWindow(GmNth(kGmPetCommander, n));
}
void TogglePet(AgentId agent) {
    bool isOpen = false;
    FrameBroadcast(kGmQueryPetCommander, agent, isOpen);
    if (isOpen)
        ClosePet(agent);
    else
        OpenPet(agent);
}
void TogglePetOf(AgentId owner) {
    if (!owner) return;
    for (uint32_t cursor = 0; const PetRecord* pet = ChCliPetEnumNext(cursor);)
        if (pet->owner == owner) return FrameBroadcast(kGmTogglePetCommander, pet->agent);
}
template <uint32_t FirstSlot>
void OnHeroPetKey(GmKey key) {
    if (const GmHeroSlot* entry = GmHeroCommanderGetBySlot(FirstSlot + key.index))
        TogglePetOf(GmHeroGetAgent(entry->hero));
}

}  // namespace

extern const GmTopic kGmHeroTopic = {
    .windows =
        {
            // The windows' titles show the keys of these commands. `commands` below says what the keys do.
            Hero(0, u"AgentCommander0", kCmdHero),
            Hero(1, u"AgentCommander1", kCmdHero + 1),
            Hero(2, u"AgentCommander2", kCmdHero + 2),
            Hero(3, u"AgentCommander3", kCmdHero4),
            Hero(4, u"AgentCommander4", kCmdHero4 + 1),
            Hero(5, u"AgentCommander5", kCmdHero4 + 2),
            Hero(6, u"AgentCommander6", kCmdHero4 + 3),
            Pet(0, u"PetCommanderPlayer", kCmdPet, kGmPrefPetCommander),
            Pet(1, u"PetCommanderHero0", kCmdHeroPet, kGmPrefPetCommander + 1),
            Pet(2, u"PetCommanderHero1", kCmdHeroPet + 1, kGmPrefPetCommander + 2),
            Pet(3, u"PetCommanderHero2", kCmdHeroPet + 2, kGmPrefPetCommander + 3),
            Pet(4, u"PetCommanderHero3", kCmdHeroPet4, kGmPrefHeroPetCommander4),
            Pet(5, u"PetCommanderHero4", kCmdHeroPet4 + 1, kGmPrefHeroPetCommander4 + 1),
            Pet(6, u"PetCommanderHero5", kCmdHeroPet4 + 2, kGmPrefHeroPetCommander4 + 2),
            Pet(7, u"PetCommanderHero6", kCmdHeroPet4 + 3, kGmPrefHeroPetCommander4 + 3),
        },
    .commands =
        {
            {{kCmdHero, kFirstHeroCount}, kGmPlaying, OnHeroKey<0>},
            {{kCmdHero4, kOtherHeroCount}, kGmPlaying, OnHeroKey<kFirstHeroCount>},
            {{kCmdHeroSkill, kFirstHeroCount* kSkillBarSlots}, kGmPlaying, OnHeroSkillKey},
            {kCmdPet, kGmPlaying, [](GmKey) { TogglePetOf(ChCliGetOwnAgentId()); }},
            {{kCmdHeroPet, kFirstHeroCount}, kGmPlaying, OnHeroPetKey<0>},
            {{kCmdHeroPet4, kOtherHeroCount}, kGmPlaying, OnHeroPetKey<kFirstHeroCount>},
        },
    .notices =
        {
            GmOn(kPartyOwnChanged, FollowParty),
            GmOn(kPartyHeroJoined, OnHeroJoined),
            GmOn(kPartyHeroLeft, OnHeroLeft),
            GmOn(kChCliHeroActivated, [](const HeroEntry& hero) { SetCommanderAgent(hero.hero); }),
            GmOn(kGmOpenHeroCommander, OpenHero),
            GmOn(kGmCloseHeroCommander, CloseHero),
            GmOn(kGmToggleHeroCommander, ToggleHero),
            GmOn(kGmOpenPetCommander, OpenPet),
            GmOn(kGmClosePetCommander, ClosePet),
            GmOn(kGmTogglePetCommander, TogglePet),
        },
    .begin =
        [] {
            if (PyCliGetOwnPartyId()) FollowParty();
        },
};
