// The picture of an item in its slot, with its quantity, marks and tooltip. The frame's height sets the scale: a
// picture that is 64 high is 52 wide.
//
//     const ItemImageCreate create = {kItemImageShowsQuantity, {item}};
//     FrameCreate(Frame(), 0, kImage, GmCtlItemImageProc, UserWord(&create));
#pragma once

#include "Engine/Controls/CtlApi.h"

enum ItemImageFlags : uint32_t {
    kItemImageHasNoBackground = 0x1,
    kItemImageFloats = 0x2,  // no background either; for items outside a slot, such as on the mouse pointer
    kItemImageIsDropTarget = 0x4,
    kItemImageIsDragged = 0x8,  // slightly transparent; its tooltip isn't updated
    kItemImageShowsQuantity = 0x20,
    kItemImageHasMark = 0x40,
    kItemImageHasLargeMark = 0x80,  // replaces the small mark
    kItemImageHasTipAtLeft = 0x100,
    kItemImageIsUnknown = 0x200,  // the same picture for all items
    kItemImageKeepsTip = 0x400,   // the owner sets the tooltip
    kItemImageIsHovered = 0x800,
    kItemImageIsRefused = 0x1000,  // a red background
};
enum class ItemSource : uint32_t { kInventory, kPvpItem, kPvpUpgrade };
struct ItemImageItem {
    uint32_t item = 0;  // 0, or an item that no longer exists: an empty slot
    ItemSource source = ItemSource::kInventory;
    uint32_t dye = 0;  // for kPvpItem
};
struct ItemImageCreate {
    uint32_t flags = 0;
    ItemImageItem item = {};
};
FrameProcedure GmCtlItemImageProc;  // creation parameter: an ItemImageCreate*, or nothing

constexpr int32_t kItemImageOwnQuantity = -1;
constexpr CtlMessage<uint32_t()> ItemImageMsgGetItem{64};
constexpr CtlMessage<uint32_t()> ItemImageMsgGetQuantity{65};
constexpr CtlMessage<void(int32_t)> ItemImageMsgSetQuantity{66};  // replaces the item's own quantity; at most 255
constexpr CtlMessage<void(uint32_t)> ItemImageMsgSetFlags{67};
constexpr CtlMessage<void(uint32_t)> ItemImageMsgSetKey{68};  // an OsKeyCode; 0: none
constexpr CtlMessage<void(ItemImageItem)> ItemImageMsgSetItem{69};
constexpr CtlMessage<void(Vec2)> ItemImageMsgSetSize{70};  // the size that the image asks for

// The game's windows provide the tooltips of items: they register a function here that sets the tooltip of an image.
// Without such a function, images have no tooltips.
using ItemImageTipFn = void (*)(HFrame image, const ItemImageItem& item, int32_t quantity);
void ItemImageSetTipFunction(ItemImageTipFn setTip);
