// Requests to the game view. A window never opens another window: it posts one of these notices, and the view opens the
// other window.
#pragma once

#include <string>

#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"

// Notices that make an agent the target, and act on the agent.
enum GmClickFlags : uint32_t {
    kGmClickIsDouble = 1,
    kGmClickByMouse = 2,
    kGmClickOnlySelects = 4,
};
struct GmSelection {
    uint32_t flags;
    uint32_t id;
};
constexpr UiEventCode<GmSelection> kGmSelectAgent{0x100000B0};
constexpr UiEventCode<GmSelection> kGmSelectPlayer{0x100000B1};  // `id` is the player's number
constexpr UiEventCode<AgentId> kGmForceHighlight{0x10000183};  // the agent to highlight; 0: the agent under the pointer
// Asks whether the player holds the key for selecting an agent without acting on it.
constexpr UiEventCode<void, bool> kGmQuerySelectOnly{0x10000199};

// Notices about the chat.
constexpr UiEventCode<std::u16string_view> kGmWhisperTo{0x1000008F};
constexpr UiEventCode<> kGmExamineTarget{0x1000018F}, kGmToggleExamine{0x10000190};  // for developers

// Notices about items.
struct GmItemUsage {
    uint32_t item;
    AgentId agent;
};
constexpr UiEventCode<GmItemUsage> kGmUseItem{0x1000019B};
struct GmItemMovement {
    static constexpr uint32_t kFirstFreeSlot = 255;
    uint32_t item, bag, slot;
    bool isSplit;  // whether the player is asked how many items to move
};
constexpr UiEventCode<GmItemMovement> kGmMoveItem{0x1000019C};
struct GmItemPair {
    uint32_t item, tool;
};
constexpr UiEventCode<GmItemPair> kGmDyeItem{0x1000018E};
// The salvage that has begun. Zeros: the salvage is over.
constexpr UiEventCode<GmItemPair> kGmSalvageIsComing{0x100000FF};
struct GmItemUpgrade {
    uint32_t resultKind, target, upgrade;
};
constexpr UiEventCode<GmItemUpgrade> kGmUpgradeItem{0x1000019F};
constexpr UiEventCode<AgentId> kGmRequestTrade{0x1000019E};

// Notices about windows.
constexpr UiEventCode<> kGmToggleTournaments{0x10000168};
constexpr UiEventCode<uint32_t> kGmOpenTournament{0x10000185};
// Asks whether the tournament window is open. Only the open window answers.
constexpr UiEventCode<void, bool> kGmQueryTournamentsOpen{0x10000184};
constexpr UiEventCode<bool> kGmTournamentsOpen{0x10000186};  // the tournament window posts this when it opens or closes
constexpr UiEventCode<AgentId> kGmToggleDeckBuilder{0x1000018B};
constexpr UiEventCode<> kGmOpenHairStyles{0x10000191};
constexpr UiEventCode<> kGmOpenHelpGuide{0x10000194};
constexpr UiEventCode<> kGmOpenPartyBattle{0x100001A1};
constexpr UiEventCode<> kGmTogglePartySearch{0x100001A6};

// Notices about the command panels of heroes (by hero id) and of pets (by agent).
constexpr UiEventCode<uint32_t> kGmCloseHeroCommander{0x10000195}, kGmOpenHeroCommander{0x10000196},
    kGmToggleHeroCommander{0x10000197};
constexpr UiEventCode<AgentId> kGmClosePetCommander{0x100001A8}, kGmOpenPetCommander{0x100001AB},
    kGmTogglePetCommander{0x100001AD};

// Shows a template of skills or equipment in a window.
struct GmTemplateCode {
    bool isEquipment;
    std::u16string_view code, name;
};
constexpr UiEventCode<GmTemplateCode> kGmShowTemplate{0x100001B7};
