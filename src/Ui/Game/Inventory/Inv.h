// The inventory's windows: bags, equipment, storage, salvage and upgrades. They only send requests. What they show
// changes when the server has answered. Most of their cells are InvSlots (InvSlot.h).
#pragma once

#include <array>

#include "Engine/Controls/CtlApi.h"

// What the player's character or a hero wears, the bar of bags, and one open bag.
FrameProcedure InventoryProc;
// Tells the inventory to keep only the equipment pack open, because another window shows the bags.
constexpr CtlMessage<void()> InventoryYieldBags{64};
constexpr CtlMessage<void()> InventoryRestoreBag{65};  // opens the bag that was open before InventoryYieldBags
constexpr CtlMessage<void(uint32_t)> InventoryOpenBag{66}, InventoryToggleBag{67};
enum InventoryNotify : uint32_t {
    kInventoryBagOpened = 6,    // data: the bag's position
    kInventoryWantsBags = 7,    // the player opens a bag here, so the window with all bags has to close
    kInventoryAsksForBags = 8,  // data: a uint32_t*, to be set to 1 if another window shows the bags
    kInventoryWantsEquipSets = 9,
    kInventoryWantsItemCreation = 10,
};

FrameProcedure InvAggregateProc;  // the first four bags together
FrameProcedure InvAuxiliaryProc;  // items that the player has yet to accept
FrameProcedure InvEquipSetProc;   // chooses which weapon sets the HUD shows

// The account's storage, which must have at least one bag. The creation parameter points to a ChCliStorageOpening.
FrameProcedure InvAccountProc;
struct InvPaneLook {
    uint32_t picture;  // an image of the pane's tab; also decides the pane's name
    bool isUsable;
    bool operator==(const InvPaneLook&) const = default;
};
InvPaneLook InvAccountGetPaneLook(uint32_t pane, uint32_t panesBought, bool hasExtraPane);

// SalvageProc takes an InvSalvage*, InvUpgradeProc an InvUpgrade*. The items in them must exist.
struct InvSalvage {
    uint32_t item;                       // the item to take apart, which the server has named
    std::array<uint32_t, 3> components;  // 0: none
    uint32_t stack, kit;  // the stack to which the item belongs, and the kit that the player used on the stack
};
FrameProcedure SalvageProc;
bool InvGivesMaterials(uint32_t item);
// Returns the chance in percent that the item breaks when a component is removed. `titleRanks` is the sum of the
// player's ranks in the two titles that make salvage safer.
uint32_t InvSalvageRisk(uint32_t titleRanks);

struct InvUpgrade {
    uint32_t item, upgrade, replaced;  // `upgrade` takes the place of `replaced` in `item`
};
FrameProcedure InvUpgradeProc;
