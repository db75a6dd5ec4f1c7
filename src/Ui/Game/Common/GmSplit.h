// Small dialogs that ask how much gold, or how many items. When the player agrees, they notify their parent and close.
#pragma once

#include "Engine/Text/Text.h"
#include "Ui/Game/Common/GmGold.h"

constexpr uint32_t kGmSplitChosen = 6;  // a notification; data: the amount of gold, or a GmItemCount*

struct GmSplitTexts {
    TextId prompt, ok;
};
// Open a dialog. It replaces any child with the same id.
HFrame GmGoldSplitCreate(HFrame parent, int32_t id, GmGoldMode mode, GmSplitTexts texts);
// `item` must be a stack of at least 2.
HFrame GmItemSplitCreate(HFrame parent, int32_t id, uint32_t item, GmSplitTexts texts);
struct GmItemCount {
    uint32_t item, count;
};
// Where the player wants to put the items. The dialog only stores this for its parent.
struct GmSplitTarget {
    uint32_t bag, slot;
};
constexpr CtlMessage<GmSplitTarget()> GmItemSplitGetTarget{64};
constexpr CtlMessage<void(GmSplitTarget)> GmItemSplitSetTarget{65};
