// Tooltips that describe items. A tooltip changes when its item does.
#pragma once

#include "Client/Agent/Agent.h"
#include "Client/Item/ItemName.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrMouse.h"

struct GmTipItem {
    uint32_t item;
    uint32_t flags = kItTextsAll;  // ItTextFlags
    uint32_t value = 0;            // its meaning depends on the procedure
};
// The creation parameter of these procedures points to a GmTipItem.
FrameProcedure GmTipItemProc;
// A style of GmTipItemProc: describes the item as it is at the level of its owner.
constexpr uint32_t kGmTipAtOwnersLevel = 0x400;
FrameProcedure GmTipItemPairProc;      // `value`: a second item
FrameProcedure GmTipItemCountProc;     // `value`: the quantity
FrameProcedure GmTipItemPortionsProc;  // also says how many portions the item makes; `value`: the size of a portion
FrameProcedure GmTipItemKindProc;      // `item`: a kind of material
FrameProcedure GmTipPvpItemProc;       // `item`: a row in the table of PvP items
FrameProcedure GmTipPvpUpgradeProc;    // `item`: one of the PvP upgrades

inline void GmSetItemTip(HFrame owner, const GmTipItem& tip, FrameProc proc = GmTipItemProc, uint32_t style = 0) {
    FrameSetTooltip(owner, style, proc, &tip, sizeof tip);
}

void GmGiveItemImagesTips();  // gives all item images a tooltip from now on

// The tooltip of a skill that the player maintains on an agent. It also has the agent's name.
struct GmUpkeepInfo {
    uint32_t skill;
    AgentId agent;
};
FrameProcedure GmUpkeepInfoProc;
