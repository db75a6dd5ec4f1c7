// Requests to the game view. Windows never open each other: they post one of these notices, and the view opens the
// window.
#pragma once

#include <string>

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"

// Makes an agent the target, and acts on it.
enum GmClickFlags : uint32_t {
    kGmClickIsDouble = 1,
    kGmClickByMouse = 2,
    kGmClickOnlySelects = 4,
};
struct GmSelectRequest {
    uint32_t flags;
    uint32_t id;
};
constexpr UiEventCode<GmSelectRequest> kGmSelectAgent{0x100000B0};
constexpr UiEventCode<GmSelectRequest> kGmSelectPlayer{0x100000B1};  // by player number
constexpr UiEventCode<AgentId> kGmForceHighlight{0x10000183};        // 0: highlights the agent under the pointer again
// Asks whether the player holds the key for selecting without acting.
constexpr UiEventCode<void, bool> kGmQuerySelectKeyHeld{0x10000199};

// Chat.
constexpr UiEventCode<std::u16string_view> kGmWhisperTo{0x1000008F};
constexpr UiEventCode<> kGmExamineTarget{0x1000018F}, kGmToggleExamine{0x10000190};  // for developers

// Items.
struct GmItemUsage {
    uint32_t item;
    AgentId agent;
};
constexpr UiEventCode<GmItemUsage> kGmUseItem{0x1000019B};
struct GmItemMovement {
    static constexpr uint32_t kFirstFreeSlot = 255;
    uint32_t item, bag, slot;
    bool isSplit;  // asks the player how many
};
constexpr UiEventCode<GmItemMovement> kGmMoveItem{0x1000019C};
struct GmItemPair {
    uint32_t item, tool;
};
constexpr UiEventCode<GmItemPair> kGmDyeItem{0x1000018E};
constexpr UiEventCode<GmItemPair> kGmSalvageChanged{0x100000FF};  // the current salvage; zeros: it is over
struct GmItemUpgrade {
    uint32_t kind;  // of the upgrade. 0: a prefix, 1: a suffix, 2: an inscription
    uint32_t target, upgrade;
};
constexpr UiEventCode<GmItemUpgrade> kGmUpgradeItem{0x1000019F};
constexpr UiEventCode<AgentId> kGmRequestTrade{0x1000019E};

// Windows.
constexpr UiEventCode<> kGmToggleTournaments{0x10000168};
constexpr UiEventCode<uint32_t> kGmOpenTournament{0x10000185};
constexpr UiEventCode<void, bool> kGmQueryTournamentsOpen{0x10000184};  // answered by the window, if it is open
constexpr UiEventCode<bool> kGmTournamentWindowShown{0x10000186};       // posted by the window
constexpr UiEventCode<AgentId> kGmToggleDeckBuilder{0x1000018B};
constexpr UiEventCode<> kGmOpenHairStyles{0x10000191};
constexpr UiEventCode<> kGmOpenHelpGuide{0x10000194};
constexpr UiEventCode<> kGmOpenPartyBattle{0x100001A1};
constexpr UiEventCode<> kGmTogglePartySearch{0x100001A6};

// Command panels of heroes, by hero id, and of pets, by agent.
constexpr UiEventCode<uint32_t> kGmCloseHeroCommander{0x10000195}, kGmOpenHeroCommander{0x10000196},
    kGmToggleHeroCommander{0x10000197};
constexpr UiEventCode<AgentId> kGmClosePetCommander{0x100001A8}, kGmOpenPetCommander{0x100001AB},
    kGmTogglePetCommander{0x100001AD};

// Templates.
struct GmTemplateCode {
    bool isEquipment;
    std::u16string_view code, name;
};
constexpr UiEventCode<GmTemplateCode> kGmShowTemplate{0x100001B7};
