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
UserWord GmTipItemProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kGmTipAtOwnersLevel = 0x400;                                 // its style
UserWord GmTipItemPairProc(const FrameMsg& msg, void* data, void* result);      // value: a second item
UserWord GmTipItemCountProc(const FrameMsg& msg, void* data, void* result);     // value: so many of it
UserWord GmTipItemPortionsProc(const FrameMsg& msg, void* data, void* result);  // value: so many make a portion
UserWord GmTipItemKindProc(const FrameMsg& msg, void* data, void* result);      // item: a kind of material
UserWord GmTipPvpItemProc(const FrameMsg& msg, void* data, void* result);       // item: a row of their table
UserWord GmTipUnlockProc(const FrameMsg& msg, void* data, void* result);        // item: one of the PvP upgrades

inline void GmSetItemTip(HFrame owner, const GmTipItem& tip, FrameProc proc = GmTipItemProc, uint32_t style = 0) {
    FrameSetTooltip(owner, style, proc, &tip, sizeof tip);
}

void GmTipItemServeImages();  // from now on, item images have these tooltips

// A skill that is kept up, and on whom.
struct GmUpkeepInfo {
    uint32_t skill;
    AgentId agent;
};
UserWord GmUpkeepInfoProc(const FrameMsg& msg, void* data, void* result);
