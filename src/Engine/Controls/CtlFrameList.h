// Lists. Each child of a list is an item, a frame of any procedure; they stand one below the other, sorted if a
// comparison is given. CtlFrameListSelectProc adds a selection of one item, as for the texts of CtlTextSelectable.h.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

FrameProcedure CtlFrameListProc;
FrameProcedure CtlFrameListSelectProc;

enum CtlFrameListStyle : uint32_t {
    kCtlListKeepsHidden = 0x800,  // hidden items keep their room
    kCtlListFitsWidth = 0x1000,   // it wants the width of its widest item; if not, all that there is
    // With a selection:
    kCtlListMovesSelection = 0x2000,  // when the selected item goes, a neighbour is selected
    kCtlListSelectsFirst = 0x4000,    // the first item that comes is selected
};
enum CtlFrameListNotify : uint32_t {
    kCtlListItemNotified = 6,  // data: FrNotify, what an item notified the list of
    kCtlListDeselected = 7,    // data: the item's id
    kCtlListSelected = 8,      // the same
};

// A caller's own ways, in place of the usual ones. Hidden items are left out where they have no room.
using CtlFrameListArrangeFn = void (*)(std::span<const HFrame> items, Vec2 size);
using CtlFrameListMeasureFn = Vec2 (*)(std::span<const HFrame> items, Vec2 available);
using CtlFrameListCompareFn = bool (*)(HFrame a, HFrame b);  // true: a comes after b

struct CtlListNewItem {
    uint32_t style;
    int32_t id;
    FrameProc proc;
    UserWord createParam = 0;
};
enum CtlListSide : uint32_t { kCtlListAfter, kCtlListBefore, kCtlListFirst, kCtlListLast };
struct CtlListPlace {
    CtlListSide side;
    int32_t id = 0;  // of the item that it is after or before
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

// Numbers are the items' ids.
constexpr CtlMessage<void()> CtlFrameListClear{64};
constexpr CtlMessage<HFrame(CtlListNewItem)> CtlFrameListAddItem{65};
constexpr CtlMessage<void(int32_t)> CtlFrameListRemoveItem{66};
constexpr CtlMessage<CtlListItem(CtlListPlace)> CtlFrameListEnumItem{67};
constexpr CtlMessage<CtlListItem(CtlListPlace)> CtlFrameListEnumVisibleItem{68};  // the next one that isn't hidden
constexpr CtlMessage<HFrame(int32_t)> CtlFrameListGetItem{69};                    // 0: there is none
constexpr CtlMessage<FrRect(int32_t)> CtlFrameListGetItemRect{70};                // on the screen
constexpr CtlMessage<bool()> CtlFrameListIsEmpty{71};
constexpr CtlMessage<bool(int32_t)> CtlFrameListIsItemVisible{72};
constexpr CtlMessage<void(CtlListMove)> CtlFrameListMoveItem{73};
constexpr CtlMessage<void()> CtlFrameListSort{74};
constexpr CtlMessage<void(int32_t)> CtlFrameListSortItem{75};  // only this one changed
constexpr CtlMessage<void(CtlFrameListArrangeFn)> CtlFrameListSetArrange{76};
constexpr CtlMessage<void(CtlFrameListMeasureFn)> CtlFrameListSetMeasure{77};
constexpr CtlMessage<void(CtlFrameListCompareFn)> CtlFrameListSetCompare{78};  // null: as they are
constexpr CtlMessage<void(CtlListShow)> CtlFrameListShowItem{79};

// With a selection. Selected items can't be hidden or removed but by these messages.
struct CtlListSelection {
    bool isSome;
    int32_t id;
};
constexpr CtlMessage<void()> CtlFrameListDeselect{80};
constexpr CtlMessage<CtlListSelection()> CtlFrameListGetSelection{81};
constexpr CtlMessage<void(int32_t)> CtlFrameListSelect{82};

// What it tells an item, and what the item can ask for.
constexpr CtlMessage<void()> CtlListItemDeselect{64};
constexpr CtlMessage<void()> CtlListItemSelect{65};
enum CtlListItemNotify : uint32_t { kCtlListItemMustDeselect = 6, kCtlListItemWantsSelect = 7 };
