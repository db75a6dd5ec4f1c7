// The panels that make up the inventory's windows.
#pragma once

#include "Client/Char/ChCli.h"
#include "Ui/Game/Inventory/InvSlot.h"

constexpr uint32_t kInvEquipmentPack = 4;  // the position of the last carried bag, the only one without a key

enum InvKit : uint32_t {  // values of ItCliItemGetKitKind
    kInvKitIdentify = 1,
    kInvKitExpert = 2,
    kInvKitPlain = 3,    // yields only materials
    kInvKitPerfect = 6,  // yields only components, and never breaks the item
    kInvKitConsumed = 7,
    kInvKitNone = 8,
};

// A bag's slots. InvElementBagProc is the storage for materials, with a cell for each kind. Creation parameter: the
// bag's position.
FrameProcedure InvBagProc;
FrameProcedure InvElementBagProc;
constexpr uint32_t kInvBagIsBare = 0x400;               // a style: without a title
constexpr CtlMessage<void(InvDropped)> InvBagTake{64};  // puts the item wherever there is room
enum InvBagNotify : uint32_t { kInvBagDragEnded = 6, kInvBagResized = 7 };

// A grid of cells, row by row from the upper left. `height` is the height of the frame that holds the grid.
struct InvGrid {
    uint32_t Rows(size_t count) const { return uint32_t(count + columns - 1) / columns; }
    Vec2 Size(size_t count) const {
        return {2 * margin + step.x * float(columns - 1) + cell.x,
                2 * margin + step.y * (float(Rows(count)) - 1) + cell.y};
    }
    Vec2 Place(uint32_t index, float height) const {
        return {margin + step.x * float(index % columns), height - margin - cell.y - step.y * float(index / columns)};
    }
    uint32_t columns;
    Vec2 cell, step;  // the size of a cell, and the distance from one cell to the next
    float margin;
};
void InvDrawBagBorder(HFrame bag, const FrPaint& paint);

// The carried bags side by side, and the trash.
FrameProcedure InvBagsProc;
constexpr CtlMessage<void(uint32_t)> InvBagsMark{64};  // shows the bag at this position as the open one
enum InvBagsNotify : uint32_t { kInvBagsClicked = 6, kInvBagsHovered = 7 };  // data: the position

// What an agent wears.
FrameProcedure InvEquipmentProc;
constexpr CtlMessage<void(AgentId)> InvEquipmentSetAgent{64};
constexpr UiEventCode<void, AgentId> kInvQueryShownAgent{0x1000019A};  // asks whose equipment is shown
enum InvEquipmentNotify : uint32_t { kInvEquipSetsClicked = 6, kInvItemCreationClicked = 7 };

// A button with a menu that chooses where a cape, a helmet or a costume is shown: in towns, outside, both or neither.
// Creation parameter: an InvPiece.
enum InvPiece : uint32_t { kInvCape, kInvHelm, kInvCostume, kInvCostumeHead, kInvPieces };
FrameProcedure InvVisibilityStatusProc;
// Returns a number that stands for where the piece is shown, and decides the button's picture and text.
uint32_t InvVisibilityGetState(InvPiece piece, uint32_t ownFlags);
