// The panels that make up the inventory's windows.
#pragma once

#include "Client/Char/ChCli.h"
#include "Ui/Game/Inventory/InvSlot.h"

// The position of the last carried bag. The player can't open this bag by key.
constexpr uint32_t kInvEquipmentPack = 4;

enum InvKit : uint32_t {  // values of ItCliItemGetKitKind
    kInvKitIdentify = 1,
    kInvKitExpert = 2,
    kInvKitPlain = 3,    // yields only materials
    kInvKitPerfect = 6,  // yields only components, and never breaks the item
    kInvKitConsumed = 7,
    kInvKitNone = 8,
};

// The slots of a bag. InvElementBagProc is for the bag with materials, and has a cell for each kind of material. Create
// parameter: the bag's position.
FrameProcedure InvBagProc;
FrameProcedure InvElementBagProc;
constexpr uint32_t kInvBagIsBare = 0x400;               // a style: the bag has no title
constexpr CtlMessage<void(InvDropped)> InvBagTake{64};  // puts the item where the bag has room for it
enum InvBagNotify : uint32_t { kInvBagDragEnded = 6, kInvBagResized = 7 };

// An arrangement of cells in rows, beginning in the upper left corner.
struct InvGrid {
    uint32_t Rows(size_t count) const { return uint32_t(count + columns - 1) / columns; }
    Vec2 Place(uint32_t index, float height) const {
        return {margin + step.x * float(index % columns), height - margin - cell.y - step.y * float(index / columns)};
    }
    uint32_t columns;
    Vec2 cell, step;
    float margin;
};
void InvDrawBagBorder(HFrame bag, const FrBuildContent& build);

// The carried bags side by side, and the trash.
FrameProcedure InvBagsProc;
constexpr CtlMessage<void(uint32_t)> InvBagsMark{64};  // shows the bag at this position as the open one
enum InvBagsNotify : uint32_t { kInvBagsClicked = 6, kInvBagsHovered = 7 };  // data: the bag's position

// Shows what an agent wears.
FrameProcedure InvEquipmentProc;
constexpr CtlMessage<void(AgentId)> InvEquipmentSetAgent{64};
constexpr UiEventCode<void, AgentId> kInvQueryShownAgent{0x1000019A};
enum InvEquipmentNotify : uint32_t { kInvEquipSetsClicked = 6, kInvItemCreationClicked = 7 };

// A button with a menu. The menu chooses where a cape, a helmet or a costume is shown: in towns, outside, in both or in
// neither. Create parameter: an InvPiece.
enum InvPiece : uint32_t { kInvCape, kInvHelm, kInvCostume, kInvCostumeHead, kInvPieces };
FrameProcedure InvVisibilityStatusProc;
uint32_t InvVisibilityGetState(InvPiece piece, uint32_t ownFlags);
