// A cell that shows one item, lets the player drag it away, and knows what can be dropped on it. It applies kits, dyes
// and upgrades by itself, and notifies its owner of everything else.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

FrameProcedure InvSlotProc;
constexpr Vec2 kInvSlotSize = {39, 48};

enum InvSlotState : uint32_t {
    kInvTakesSpareBags = 0x1,
    kInvTakesBagsInUse = 0x2,
    kInvTakesItems = 0x4,
    kInvIsUnusable = 0x8,  // the item is worn, but not in use: the hands hold something else
    kInvIsInWeaponSet = 0x20,
    kInvIsMarked = 0x40,         // has a larger mark than kInvIsInWeaponSet
    kInvHasTipAtLeft = 0x80,     // the tooltip appears on the left
    kInvHoldsFast = 0x100,       // the item can't be dragged away
    kInvNeverSwapsWorn = 0x200,  // an occupied cell refuses items that are worn
    kInvIsLit = 0x400,
    kInvShowsQuantity = 0x800,
};

enum InvPicture : uint32_t {  // the picture behind the item
    kInvPictureHead,
    kInvPictureChest,
    kInvPictureHands,
    kInvPictureLegs,
    kInvPictureFeet = 5,
    kInvPictureMainHand,
    kInvPictureOffHand,
    kInvPictureCostumeHead = 9,
    kInvPictureBackpack,
    kInvPictureBag,
    kInvPicturePouch,
    kInvPictureSelected,
    kInvPictureCostume,
    kInvPictureNone,  // an empty cell that isn't for a special kind of item
    kInvPictureWorn,
    kInvPictureNoCape,
    kInvPictureCape,
    kInvPictures = 20,
};
UiImages InvSlotImagesForOwnSex();  // the pictures for the sex of the player's character

// The slot's item becomes the cursor. The next click uses it on another item.
struct InvAim {
    GmDragKind kind;
    HGrTexture cursor;  // may be null
};
constexpr CtlMessage<void(InvAim)> InvSlotAim{71};
constexpr CtlMessage<void(InvPicture)> InvSlotSetPicture{72};
constexpr CtlMessage<void(uint32_t)> InvSlotSetClasses{73};  // a bit for each EquipSlot that the cell stands for
constexpr CtlMessage<void(uint32_t)> InvSlotSetState{74};
constexpr CtlMessage<void(uint32_t)> InvSlotSetKey{75};   // an OsKeyCode; 0: none
constexpr CtlMessage<void(uint32_t)> InvSlotSetItem{76};  // also unlocks the cell
constexpr CtlMessage<void(bool)> InvSlotSetLocked{77};    // while the item is offered in a trade

struct InvDropped {
    uint32_t item;
    bool isSplit;  // the player wants to move only a part of the stack
};
InvDropped InvGetDropped(const FrameDragMsg& drag);
void InvRequestMove(InvDropped dropped, uint32_t position, uint32_t slot);

enum InvSlotNotify : uint32_t {
    kInvSlotGotPage = 6,        // data: GmBookPageDrag
    kInvSlotClicked = 7,        // data: a Vec2 in the owner's coordinates
    kInvSlotDoubleClicked = 8,  // data: as for kInvSlotClicked
    kInvSlotHovered = 9,        // a drag has rested on the cell; data: the cell's item
    kInvSlotGotItem = 10,       // data: InvDropped
    kInvSlotGotEquipment = 11,  // data: the item
    kInvSlotDragEnded = 12,
};

// What InvSlotAnswer needs to know about a cell, to decide which drops the cell accepts.
struct InvSlotFacts {
    uint32_t item = 0;
    uint32_t state = 0;
    uint32_t classes = 0;
    bool isLocked = false;
};
GmDropAnswer InvSlotAnswer(const InvSlotFacts& slot, uint32_t dragKind, uint32_t dragged);
// Returns whether the cell holds a carried bag that takes any kind of item.
bool InvSlotHoldsUsualBag(const InvSlotFacts& slot);

// Returns true if the owner is the player's character, not a hero. The account's storage belongs to the character, too.
bool InvIsOwn(uint32_t owner);

// Tells clicks on a cell from drags of its item, and begins the drags.
class InvDragDetector {
public:
    void Press(const FrameMouseMsg& mouse) { m_pressedAt = Vec2{mouse.x, mouse.y}; }
    bool Release() { return std::exchange(m_pressedAt, std::nullopt).has_value(); }  // true: it was a click
    bool BeginDragIfMoved(HFrame cell, const FrameMouseMsg& mouse, uint32_t item);   // true: the drag has begun

private:
    std::optional<Vec2> m_pressedAt;
};
void InvShowHand(HFrame cell, bool hasItem);  // uses a hand as the cell's cursor if it has an item
