// Small dialogs that ask how much. They notify their parent when the player agrees, and go.
#pragma once

#include "Engine/Text/Text.h"
#include "Ui/Game/Common/GmGold.h"

constexpr uint32_t kGmSplitChosen = 6;

struct GmSplitTexts {
    TextId prompt, ok;
};
// These replace a child of the same id.
HFrame GmGoldSplitCreate(HFrame parent, int32_t id, GmGoldMode mode, GmSplitTexts texts);  // data: the amount
HFrame GmItemSplitCreate(HFrame parent, int32_t id, uint32_t item, GmSplitTexts texts);    // of a stack of 2 or more
struct GmItemCount {                                                                       // the data points to it
    uint32_t item, count;
};
// It keeps for its parent where the items are to go.
struct GmSplitTarget {
    uint32_t bag, slot;
};
constexpr CtlMessage<GmSplitTarget()> GmItemSplitGetTarget{64};
constexpr CtlMessage<void(GmSplitTarget)> GmItemSplitSetTarget{65};
