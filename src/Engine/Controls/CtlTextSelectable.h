// A text to be chosen from a list, with a number before it if one is given. It only asks to be selected: its parent
// decides, and tells it.
#pragma once

#include <string>

#include "Engine/Controls/CtlBtn.h"

FrameProcedure CtlTextSelectableProc;  // create parameter: a CodedString, or nothing

enum CtlTextSelectableStyle : uint32_t {
    kCtlSelectableActsOnRelease = 0x800,
    kCtlSelectableIsOneLine = 0x1000,
    kCtlSelectableFollowsMouse = 0x2000,  // it asks as soon as the pointer is on it
};
enum CtlTextSelectableNotify : uint32_t {
    kCtlSelectableMustDeselect = 6,
    kCtlSelectableWantsSelect = 7,
    kCtlSelectableActivated = 8,  // data: FrameMouseMsg
    kCtlSelectableArrived = 9,
};

constexpr CtlMessage<void()> CtlTextSelectableDeselect{64};  // it must be selected
constexpr CtlMessage<void()> CtlTextSelectableSelect{65};    // it must not be selected, but selectable
struct CtlSelectableNumber {
    int32_t number = -1;  // none
    float width = 0;      // of the column that it stands in
    bool operator==(const CtlSelectableNumber&) const = default;
};
constexpr CtlMessage<CtlSelectableNumber()> CtlTextSelectableGetNumber{66};
constexpr CtlMessage<bool()> CtlTextSelectableIsSelectable{67};
constexpr CtlMessage<bool()> CtlTextSelectableIsSelected{68};
constexpr CtlMessage<std::u16string()> CtlTextSelectableGetText{69};
constexpr CtlMessage<void(CtlSelectableNumber)> CtlTextSelectableSetNumber{70};
constexpr CtlMessage<void(bool)> CtlTextSelectableSetSelectable{71};
constexpr CtlMessage<void(CodedString)> CtlTextSelectableSetText{72};          // null: none
constexpr CtlMessage<void(const char16_t*)> CtlTextSelectableSetBaseText{73};  // null: none

// What a skin can answer in its place.
constexpr CtlMessage<void(CtlCaption)> CtlTextSelectableDrawText{74};
constexpr CtlMessage<void(CtlCaption)> CtlTextSelectableDrawNumber{75};
constexpr CtlMessage<void(FrBuildContent)> CtlTextSelectableDrawSelection{76};

// For sorting: "Item 9" comes before "item 10". True: a comes after b.
bool CtlTextSelectableCompare(HFrame a, HFrame b);
bool CtlTextSelectableCompareNumeric(const char16_t* a, const char16_t* b);
