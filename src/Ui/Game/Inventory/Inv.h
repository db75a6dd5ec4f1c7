// The inventory's windows: bags, equipment, storage, salvage and upgrades. The windows only send requests. The display
// changes when the server has answered. Most cells are InvSlots (InvSlot.h).
#pragma once

#include <array>

#include "Engine/Controls/CtlApi.h"

// Shows what the player's character or a hero wears, the bar of bags, and one open bag.
FrameProcedure InventoryProc;
// Tells the inventory to keep only the equipment pack open, because another window shows the bags.
constexpr CtlMessage<void()> InventoryYieldBags{64};
constexpr CtlMessage<void()> InventoryRestoreBag{65};
constexpr CtlMessage<void(uint32_t)> InventoryOpenBag{66}, InventoryToggleBag{67};
enum InventoryNotify : uint32_t {
    kInventoryBagOpened = 6,    // data: the bag's position
    kInventoryWantsBags = 7,    // the player opens a bag here, so the window with all bags should close
    kInventoryAsksForBags = 8,  // asks whether another window shows the bags; data: a uint32_t* to set to 1 if so
    kInventoryWantsEquipSets = 9,
    kInventoryWantsItemCreation = 10,
};

FrameProcedure InvAggregateProc;  // shows the first four bags together
FrameProcedure InvAuxiliaryProc;  // shows items that the player has yet to accept
FrameProcedure InvEquipSetProc;   // chooses which weapon sets the HUD shows

// The account's storage, which must have at least one bag. The create parameter points to a ChCliStorageOpening.
FrameProcedure InvAccountProc;
struct InvPaneLook {
    uint32_t picture;  // the picture on the pane's tab; this also decides the pane's name
    bool isOpen;
    bool operator==(const InvPaneLook&) const = default;
};
InvPaneLook InvAccountGetPaneLook(uint32_t pane, uint32_t panesBought, bool hasExtraPane);

// The create parameter of SalvageProc points to an InvSalvage, and that of InvUpgradeProc to an InvUpgrade. The items
// in these records must exist.
struct InvSalvage {
    uint32_t item;                       // the item to take apart; the server chooses it
    std::array<uint32_t, 3> components;  // the components that the item may yield; 0: none
    uint32_t stack, kit;  // the stack to which the item belongs, and the kit that the player used on the stack
};
FrameProcedure SalvageProc;
bool InvGivesMaterials(uint32_t item);
// The chance in percent that the item breaks when the player removes a component.
uint32_t InvSalvageRisk(uint32_t titleRanks);

struct InvUpgrade {
    uint32_t item, upgrade, replaced;
};
FrameProcedure InvUpgradeProc;
