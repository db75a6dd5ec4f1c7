// Drop lists: a text that the player chooses from a list, which opens below it, or above where there is no room.
//
//     HFrame language = FrameCreate(parent, kCtlTakesFocus, 7, CtlDropListProc);
//     CtlDropListAddItem(language, {TextEncodeId(LangGetNameId(id)), id});
//     CtlDropListFindValue(language, TextGetLanguage());
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

// Create parameter: coded strings, one after the other, with an empty one at the end; or nothing. If there are any, the
// first one is selected.
FrameProcedure CtlDropListProc;
FrameProcedure CtlDropListPopupProc;  // what opens: a list as in CtlList.h

constexpr uint32_t kCtlDropListIsOneLine = 0x800;  // style: each of its items
enum CtlDropListNotify : uint32_t {
    kCtlDropListChosen = 6,  // by the player; data: the index
    kCtlDropListClosed = 7,
    kCtlDropListOpened = 8,  // by the player
};

struct CtlDropListNewItem {
    CodedString text;
    uint32_t value;
};
struct CtlDropListValue {
    int32_t index;  // -1: the last item
    uint32_t value;
};
// True: a comes after b.
using CtlDropListCompareFn = bool (*)(const char16_t* a, uint32_t aValue, const char16_t* b, uint32_t bValue);

constexpr CtlMessage<void(CtlDropListNewItem)> CtlDropListAddItem{64};
constexpr CtlMessage<void(CtlDropListNewItem)> CtlDropListAddDisabledItem{65};  // can be seen, not chosen
constexpr CtlMessage<void()> CtlDropListClear{66};
constexpr CtlMessage<void()> CtlDropListClose{67};
constexpr CtlMessage<uint32_t()> CtlDropListGetCount{68};
constexpr CtlMessage<int32_t()> CtlDropListGetSelection{70};  // -1: none
constexpr CtlMessage<std::u16string(int32_t)> CtlDropListGetItemText{71};
constexpr CtlMessage<uint32_t(int32_t)> CtlDropListGetItemValue{72};
constexpr CtlMessage<void()> CtlDropListOpen{73};
constexpr CtlMessage<void(float)> CtlDropListSetMaxHeight{74};               // of what opens
constexpr CtlMessage<void(int32_t)> CtlDropListSelect{75};                   // tells nobody; -1: the last item
constexpr CtlMessage<void(CtlDropListCompareFn)> CtlDropListSetCompare{76};  // null: as they were added
constexpr CtlMessage<void(CtlDropListValue)> CtlDropListSetItemValue{77};
bool CtlDropListFindValue(HFrame list, uint32_t value);  // selects the item; false: there is none

// What a skin can answer.
struct CtlDropListPopup {
    FrameProc proc;  // on CtlDropListPopupProc or CtlListProc
    float x, width;  // how much farther right it begins, and is wider
    float below, above;
};
constexpr CtlMessage<CtlDropListPopup()> CtlDropListGetPopup{69};
constexpr CtlMessage<void(FrText)> CtlDropListDrawText{78};
