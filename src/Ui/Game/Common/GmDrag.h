// What the player drags from window to window: a struct for each kind, and what the place under the pointer can answer.
//
//     GmDragBegin(Frame(), GmItemDrag{item});
//
//     bool OnQueryDrop(const FrameDragMsg& drag) override {
//         if (auto* dragged = GmDragAs<GmItemDrag>(drag); dragged && Fits(dragged->item)) *drag.result = kGmDropPut;
//         return true;
//     }
//     void OnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"

enum GmDragKind : uint32_t {
    kGmDragFlag = 0,  // one of the compass's, for the heroes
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
    // An item that looks for another to be used on.
    kGmDragUpgrade = 11,
    kGmDragDye = 12,
    kGmDragIdentifyKit = 13,
    kGmDragSalvageKit = 14,
    kGmDragQuestItem = 15,  // for an object in the world
};

enum GmDropAnswer : uint32_t {
    kGmDropRefused = 0,
    kGmDropFlag = 1,
    kGmDropUpgrade = 2,
    kGmDropPut = 3,
    kGmDropTakeOut = 5,  // of a cart, a bar or the storage; or onto the ground
    kGmDropEquip = 6,
    kGmDropDye = 7,
    kGmDropOpenBag = 8,  // nothing is dropped: a bag lies there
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
using GmMixedDyeDrag = GmDraggedItem<kGmDragMixedDye>;  // out of the dye window
using GmUpgradeDrag = GmDraggedItem<kGmDragUpgrade>;
using GmDyeDrag = GmDraggedItem<kGmDragDye>;
using GmIdentifyKitDrag = GmDraggedItem<kGmDragIdentifyKit>;
using GmSalvageKitDrag = GmDraggedItem<kGmDragSalvageKit>;
using GmQuestItemDrag = GmDraggedItem<kGmDragQuestItem>;

struct GmPageDrag {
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
struct GmMenuEntryDrag {  // out of the start menu
    static constexpr GmDragKind kKind = kGmDragMenuEntry;
    uint32_t entry;
};
struct GmShortcutDrag {  // one of those that lies on the screen
    static constexpr GmDragKind kKind = kGmDragShortcut;
    uint32_t entry;
};

// With the left button.
template <class Drag>
void GmDragBegin(HFrame frame, const Drag& drag, uint32_t flags = 0) {
    FrameDragBegin(frame, 0, flags, Drag::kKind, &drag, sizeof drag);
}
// Null: it is of another kind.
template <class Drag>
const Drag* GmDragAs(const FrameDragMsg& drag) {
    return drag.value == Drag::kKind ? static_cast<const Drag*>(drag.payload) : nullptr;
}
// Of any kind that is an item. 0: it is none, or the server has taken it away meanwhile.
uint32_t GmDragGetItem(const FrameDragMsg& drag);

// The cursor tells whether it can be dropped there; FrameClearCursor ends that.
void GmDragShowAnswer(HFrame source, const FrameDragMsg& drag);
