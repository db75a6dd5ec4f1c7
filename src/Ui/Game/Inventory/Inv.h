// The windows about the player's items: what is carried, worn and stored, and what is taken apart or improved. They
// only ask; what they show changes when the server has answered. All their cells are those of InvSlot.h.
#pragma once

#include <array>

#include "Engine/Controls/CtlApi.h"

// What the own character or a hero wears, the bar of bags, and one open bag.
FrameProcedure InventoryProc;
constexpr CtlMessage<void()> InventoryYieldBags{64};  // another window shows them: it keeps only the equipment pack
constexpr CtlMessage<void()> InventoryRestoreBag{65};
constexpr CtlMessage<void(uint32_t)> InventoryOpenBag{66}, InventoryToggleBag{67};
enum InventoryNotify : uint32_t {
    kInventoryBagOpened = 6,    // data: its position
    kInventoryWantsBags = 7,    // one is about to open
    kInventoryAsksForBags = 8,  // data: uint32_t, not 0 while another window shows them
    kInventoryWantsEquipSets = 9,
    kInventoryWantsItemCreation = 10,
};

FrameProcedure InvAggregateProc;  // the first four bags together
FrameProcedure InvAuxiliaryProc;  // items that wait to be accepted
FrameProcedure InvEquipSetProc;   // which weapon sets the HUD shows

// The account's storage. The create parameter points to a ChCliStorageOpening; there must be a bag of the storage.
FrameProcedure InvAccountProc;
struct InvPaneLook {
    uint32_t picture;  // which also chooses its name
    bool isOpen;
    bool operator==(const InvPaneLook&) const = default;
};
InvPaneLook InvAccountGetPaneLook(uint32_t pane, uint32_t panesBought, bool hasExtraPane);

// The create parameters of these two point to their records, whose items exist.
struct InvSalvage {
    uint32_t item;                       // as the server describes it
    std::array<uint32_t, 3> components;  // or 0
    uint32_t stack, kit;                 // what the player has chosen
};
FrameProcedure SalvageProc;
bool InvGivesMaterials(uint32_t item);
uint32_t InvSalvageRisk(uint32_t titleRanks);  // in percent, that the item breaks when a component is taken

struct InvUpgrade {
    uint32_t item, upgrade, replaced;
};
FrameProcedure InvUpgradeProc;
