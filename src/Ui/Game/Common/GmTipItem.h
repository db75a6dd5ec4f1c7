// Tooltips that describe items, and follow them as they change. Flags are ItTextFlags.
#pragma once

#include "Client/Item/ItemName.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrMouse.h"

struct GmTipItem {
    uint32_t item;
    uint32_t flags = kItTextsAll;
    uint32_t value = 0;  // for the three procedures that name it
};
// The create parameter of these points to that record.
FrameProcedure GmTipItemProc;
constexpr uint32_t kGmTipAtOwnersLevel = 0x400;  // its style
FrameProcedure GmTipItemPairProc;                // value: a second item
FrameProcedure GmTipItemCountProc;               // value: so many of it
FrameProcedure GmTipItemPortionsProc;            // value: so many make a portion
FrameProcedure GmTipItemKindProc;                // item: a kind of material
FrameProcedure GmTipPvpItemProc;                 // item: a row of their table
FrameProcedure GmTipUnlockProc;                  // item: one of the PvP upgrades

inline void GmSetItemTip(HFrame owner, const GmTipItem& tip, FrameProc proc = GmTipItemProc, uint32_t style = 0) {
    FrameSetTooltip(owner, style, proc, &tip, sizeof tip);
}

void GmTipItemServeImages();  // from now on, item images have these tooltips

// A skill that is kept up, and on whom.
struct GmUpkeepInfo {
    uint32_t skill;
    AgentId agent;
};
FrameProcedure GmUpkeepInfoProc;
