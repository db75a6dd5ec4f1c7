// Lists of frames. Each child is an item, and can have any procedure. The items are arranged from top to bottom, and
// sorted if there is a comparison. CtlFrameListSelectProc adds a selection of one item, for items such as the texts of
// CtlTextSelectable.h.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

FrameProcedure CtlFrameListProc;
FrameProcedure CtlFrameListSelectProc;

// Although CtlList.h has similar names, the constants and records here are only for lists of frames.
enum CtlFrameListStyle : uint32_t {
    kCtlListKeepsHidden = 0x800,  // hidden items keep their space
    kCtlListFitsWidth = 0x1000,   // as wide as its widest item, instead of as wide as possible
    // Only for CtlFrameListSelectProc:
    kCtlListMovesSelection = 0x2000,  // when the selected item is hidden or removed, a neighbour is selected
    kCtlListSelectsFirst = 0x4000,    // selects an item that is added to an empty list
};
enum CtlFrameListNotify : uint32_t {
    kCtlListItemNotified = 6,  // data: FrNotify, passed on from an item
    kCtlListDeselected = 7,    // data: the item's id
    kCtlListSelected = 8,      // data: the item's id
};

// The caller's functions to arrange, measure and compare the items of a list. `items` are the visible items or, with
// kCtlListKeepsHidden, all of them.
using CtlFrameListArrangeFn = void (*)(std::span<const HFrame> items, Vec2 size);
using CtlFrameListMeasureFn = Vec2 (*)(std::span<const HFrame> items, Vec2 available);
using CtlFrameListCompareFn = bool (*)(HFrame a, HFrame b);  // whether `a` comes after `b`

struct CtlListNewItem {
    uint32_t style;
    int32_t id;
    FrameProc proc;
    UserWord createParam = 0;
};
enum CtlListSide : uint32_t { kCtlListAfter, kCtlListBefore, kCtlListFirst, kCtlListLast };
struct CtlListPlace {
    CtlListSide side;
    int32_t id = 0;  // the neighbour's id, for kCtlListAfter and kCtlListBefore
};
struct CtlListItem {
    HFrame frame;  // 0: there is none
    int32_t id;
};
struct CtlListMove {
    int32_t id;
    CtlListPlace place;
};
struct CtlListShow {
    int32_t id;
    bool isShown;
};

// The int32_t arguments are ids of items.
constexpr CtlMessage<void()> CtlFrameListClear{64};
constexpr CtlMessage<HFrame(CtlListNewItem)> CtlFrameListAddItem{65};
constexpr CtlMessage<void(int32_t)> CtlFrameListRemoveItem{66};
constexpr CtlMessage<CtlListItem(CtlListPlace)> CtlFrameListEnumItem{67};
constexpr CtlMessage<CtlListItem(CtlListPlace)> CtlFrameListEnumVisibleItem{68};  // skips hidden items
constexpr CtlMessage<HFrame(int32_t)> CtlFrameListGetItem{69};                    // 0: there is none
constexpr CtlMessage<FrRect(int32_t)> CtlFrameListGetItemRect{70};                // in screen coordinates
constexpr CtlMessage<bool()> CtlFrameListIsEmpty{71};
constexpr CtlMessage<bool(int32_t)> CtlFrameListIsItemVisible{72};
constexpr CtlMessage<void(CtlListMove)> CtlFrameListMoveItem{73};
constexpr CtlMessage<void()> CtlFrameListSort{74};
constexpr CtlMessage<void(int32_t)> CtlFrameListSortItem{75};  // sorts only this item, after it has changed
constexpr CtlMessage<void(CtlFrameListArrangeFn)> CtlFrameListSetArrange{76};
constexpr CtlMessage<void(CtlFrameListMeasureFn)> CtlFrameListSetMeasure{77};
constexpr CtlMessage<void(CtlFrameListCompareFn)> CtlFrameListSetCompare{78};  // null: no sorting
constexpr CtlMessage<void(CtlListShow)> CtlFrameListShowItem{79};

// Only for CtlFrameListSelectProc. There, the selected item may be hidden or removed only with CtlFrameListShowItem and
// CtlFrameListRemoveItem.
struct CtlListSelection {
    bool isSome;
    int32_t id;
};
constexpr CtlMessage<void()> CtlFrameListDeselect{80};
constexpr CtlMessage<CtlListSelection()> CtlFrameListGetSelection{81};
constexpr CtlMessage<void(int32_t)> CtlFrameListSelect{82};

// Messages that the list sends to its items, and notifications by which an item asks the list to select or deselect it.
// The procedures of items have to use these codes, as CtlTextSelectableProc does.
constexpr CtlMessage<void()> CtlListItemDeselect{64};
constexpr CtlMessage<void()> CtlListItemSelect{65};
enum CtlListItemNotify : uint32_t {
    kCtlListItemMustDeselect = 6,  // the item can't stay selected, for example because it was disabled
    kCtlListItemWantsSelect = 7,
};
