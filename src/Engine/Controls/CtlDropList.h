// Drop-down lists. The list opens below the control, or above it if there is no room.
//
//     HFrame language = FrameCreate(parent, kCtlTakesFocus, 7, CtlDropListProc);
//     CtlDropListAddItem(language, {TextEncodeId(LangGetNameId(id)), id});
//     CtlDropListFindValue(language, TextGetLanguage());
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

// Creation parameter: coded strings, one after the other, with an empty one at the end; or null. The first one is
// selected.
FrameProcedure CtlDropListProc;
FrameProcedure CtlDropListPopupProc;  // the list that opens, see CtlList.h

constexpr uint32_t kCtlDropListIsOneLine = 0x800;  // style: each item has only one line
enum CtlDropListNotify : uint32_t {
    kCtlDropListChosen = 6,  // the player has chosen an item; data: its index
    kCtlDropListClosed = 7,
    kCtlDropListOpened = 8,  // the player has opened the list
};

struct CtlDropListNewItem {
    CodedString text;
    uint32_t value;
};
struct CtlDropListValue {
    int32_t index;  // -1: the last item
    uint32_t value;
};
// Returns whether `a` comes after `b`.
using CtlDropListCompareFn = bool (*)(const char16_t* a, uint32_t aValue, const char16_t* b, uint32_t bValue);

constexpr CtlMessage<void(CtlDropListNewItem)> CtlDropListAddItem{64};
constexpr CtlMessage<void(CtlDropListNewItem)> CtlDropListAddDisabledItem{65};  // shown, but can't be chosen
constexpr CtlMessage<void()> CtlDropListClear{66};
constexpr CtlMessage<void()> CtlDropListClose{67};
constexpr CtlMessage<uint32_t()> CtlDropListGetCount{68};
constexpr CtlMessage<int32_t()> CtlDropListGetSelection{70};  // -1: none
constexpr CtlMessage<std::u16string(int32_t)> CtlDropListGetItemText{71};
constexpr CtlMessage<uint32_t(int32_t)> CtlDropListGetItemValue{72};
constexpr CtlMessage<void()> CtlDropListOpen{73};
constexpr CtlMessage<void(float)> CtlDropListSetMaxHeight{74};  // the greatest height of the open list
constexpr CtlMessage<void(int32_t)> CtlDropListSelect{75};      // doesn't notify the parent; -1: the last item
// Sets the comparison by which the items are sorted. Null: they stay in the order in which they were added.
constexpr CtlMessage<void(CtlDropListCompareFn)> CtlDropListSetCompare{76};
constexpr CtlMessage<void(CtlDropListValue)> CtlDropListSetItemValue{77};
bool CtlDropListFindValue(HFrame list, uint32_t value);  // selects the item with this value; false: there is none

// Messages that a skin can answer.
struct CtlDropListPopupParams {
    FrameProc proc;     // built on CtlDropListPopupProc or CtlListProc; null: CtlDropListPopupProc
    float left, right;  // how far the list's left and right edges are to the right of the control's
    float yOffsetWhenBelow, yOffsetWhenAbove;  // how far up the list is moved when it opens below or above the control
};
constexpr CtlMessage<CtlDropListPopupParams()> CtlDropListGetPopup{69};
constexpr CtlMessage<void(FrText)> CtlDropListDrawText{78};
