// Small dialogs that ask the player for an amount of gold or a number of items. When the player clicks OK, the dialog
// notifies its parent and closes.
#pragma once

#include "Engine/Text/Text.h"
#include "Ui/Game/Common/GmGold.h"

constexpr uint32_t kGmSplitChosen = 6;  // a notification; data: the amount of gold, or a GmItemCount*

struct GmSplitTexts {
    TextId prompt, ok;
};
// These functions open a dialog. The dialog replaces any child with the same id.
HFrame GmGoldSplitCreate(HFrame parent, int32_t id, GmGoldMode mode, GmSplitTexts texts);
// `item` must be a stack of at least 2.
HFrame GmItemSplitCreate(HFrame parent, int32_t id, uint32_t item, GmSplitTexts texts);
struct GmItemCount {
    uint32_t item, count;
};
// Where the player wants to put the items. The dialog doesn't use this, but keeps it for its parent.
struct GmSplitTarget {
    uint32_t bag, slot;
};
constexpr CtlMessage<GmSplitTarget()> GmItemSplitGetTarget{64};
constexpr CtlMessage<void(GmSplitTarget)> GmItemSplitSetTarget{65};
