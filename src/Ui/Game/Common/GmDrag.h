// What the player can drag from window to window. Each kind of drag has a struct. The place under the pointer says what
// happens if the player lets go there.
//
//     GmDragBegin(Frame(), GmItemDrag{item});
//
//     bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
//         if (auto* dragged = GmDragAs<GmItemDrag>(drag); dragged && Fits(dragged->item)) *drag.result = kGmDropPut;
//         return true;
//     }
//     void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"

enum GmDragKind : uint32_t {
    kGmDragFlag = 0,  // one of the compass's flags for heroes
    kGmDragPage = 1,
    kGmDragMixedDye = 2,
    kGmDragCarriedGold = 3,
    kGmDragStoredGold = 4,
    kGmDragItem = 5,
    kGmDragBag = 6,
    kGmDragCartItem = 7,
    kGmDragSkill = SkDrag::kKind,
    kGmDragMenuEntry = 9,
    kGmDragShortcut = 10,
    // Items that are used on another item.
    kGmDragUpgrade = 11,
    kGmDragDye = 12,
    kGmDragIdentifyKit = 13,
    kGmDragSalvageKit = 14,
    kGmDragQuestItem = 15,  // used on an object in the world
};

enum GmDropAnswer : uint32_t {
    kGmDropRefused = 0,
    kGmDropFlag = 1,
    kGmDropUpgrade = 2,
    kGmDropPut = 3,
    kGmDropTakeOut = 5,  // out of a cart, a bar or the storage, or onto the ground
    kGmDropEquip = 6,
    kGmDropDye = 7,
    kGmDropOpenBag = 8,  // not a drop: opens the bag under the pointer
    kGmDropMenuEntry = 9,
    kGmDropShortcut = 10,
    kGmDropSalvageUpgrade = 11,
    kGmDropSalvageMaterials = 12,
    kGmDropIdentify = 13,
    kGmDropGive = 15,
};

template <GmDragKind kItsKind>
struct GmDraggedItem {
    static constexpr GmDragKind kKind = kItsKind;
    uint32_t item;
};
using GmItemDrag = GmDraggedItem<kGmDragItem>;
using GmBagDrag = GmDraggedItem<kGmDragBag>;
using GmCartItemDrag = GmDraggedItem<kGmDragCartItem>;
using GmMixedDyeDrag = GmDraggedItem<kGmDragMixedDye>;  // from the dye window
using GmUpgradeDrag = GmDraggedItem<kGmDragUpgrade>;
using GmDyeDrag = GmDraggedItem<kGmDragDye>;
using GmIdentifyKitDrag = GmDraggedItem<kGmDragIdentifyKit>;
using GmSalvageKitDrag = GmDraggedItem<kGmDragSalvageKit>;
using GmQuestItemDrag = GmDraggedItem<kGmDragQuestItem>;

struct GmBookPageDrag {
    static constexpr GmDragKind kKind = kGmDragPage;
    uint32_t book, page;
};
struct GmCarriedGoldDrag {
    static constexpr GmDragKind kKind = kGmDragCarriedGold;
};
struct GmStoredGoldDrag {
    static constexpr GmDragKind kKind = kGmDragStoredGold;
};
using GmSkillDrag = SkDrag;
struct GmMenuEntryDrag {  // from the start menu
    static constexpr GmDragKind kKind = kGmDragMenuEntry;
    uint32_t entry;
};
struct GmShortcutDrag {  // from a shortcut on the screen
    static constexpr GmDragKind kKind = kGmDragShortcut;
    uint32_t entry;
};

// Begins a drag with the left button.
template <class Drag>
void GmDragBegin(HFrame frame, const Drag& drag, uint32_t flags = 0) {
    FrameDragBegin(frame, kEvtLeftButton, flags, Drag::kKind, &drag, sizeof drag);
}
// Returns what is dragged, or null if that isn't a `Drag`.
template <class Drag>
const Drag* GmDragAs(const FrameDragMsg& drag) {
    return drag.value == Drag::kKind ? static_cast<const Drag*>(drag.payload) : nullptr;
}
// Returns the dragged item, for all kinds of drag that have one. 0: the drag has no item, or the server has removed the
// item during the drag.
uint32_t GmDragGetItem(const FrameDragMsg& drag);

// Sets a cursor that shows whether the place under the pointer accepts the drop. FrameClearCursor removes it.
void GmDragShowAnswer(HFrame source, const FrameDragMsg& drag);
