// The picture of an item in its slot, with its quantity, marks and tooltip. It is as large as its height makes it: 52
// wide for 64.
//
//     const ItemImageCreate create = {kItemImageShowsQuantity, {item}};
//     FrameCreate(Frame(), 0, kImage, GmCtlItemImageProc, UserWord(&create));
#pragma once

#include "Engine/Controls/CtlApi.h"

enum ItemImageFlags : uint32_t {
    kItemImageHasNoBackground = 0x1,
    kItemImageFloats = 0x2,  // as under the pointer: no background either
    kItemImageIsDropTarget = 0x4,
    kItemImageIsDragged = 0x8,  // a little clear, and its tooltip is left alone
    kItemImageShowsQuantity = 0x20,
    kItemImageHasMark = 0x40,
    kItemImageHasLargeMark = 0x80,  // in the other's place
    kItemImageHasTipAtLeft = 0x100,
    kItemImageIsUnknown = 0x200,  // one picture for all
    kItemImageKeepsTip = 0x400,   // it leaves the tooltip to its owner
    kItemImageIsHovered = 0x800,
    kItemImageIsRefused = 0x1000,  // a red background
};
enum class ItemSource : uint32_t { kInventory, kPvpItem, kPvpUpgrade };
struct ItemImageItem {
    uint32_t item = 0;  // 0, or one that isn't there any more: an empty slot
    ItemSource source = ItemSource::kInventory;
    uint32_t dye = 0;  // of a kPvpItem
};
struct ItemImageCreate {
    uint32_t flags = 0;
    ItemImageItem item = {};
};
FrameProcedure GmCtlItemImageProc;  // create parameter: the above, or nothing

constexpr int32_t kItemImageOwnQuantity = -1;
constexpr CtlMessage<uint32_t()> ItemImageMsgGetItem{64};
constexpr CtlMessage<uint32_t()> ItemImageMsgGetQuantity{65};
constexpr CtlMessage<void(int32_t)> ItemImageMsgSetQuantity{66};  // up to 255, in place of the item's own
constexpr CtlMessage<void(uint32_t)> ItemImageMsgSetFlags{67};
constexpr CtlMessage<void(uint32_t)> ItemImageMsgSetKey{68};  // an OsKeyCode; 0: none
constexpr CtlMessage<void(ItemImageItem)> ItemImageMsgSetItem{69};
constexpr CtlMessage<void(Vec2)> ItemImageMsgSetSize{70};  // that it wants

// The tooltips of items belong to the game's windows, which name here what gives an image its own. Until then, and
// with null, images have none.
using ItemImageTipFn = void (*)(HFrame image, const ItemImageItem& item, int32_t quantity);
void ItemImageSetTipFunction(ItemImageTipFn setTip);
