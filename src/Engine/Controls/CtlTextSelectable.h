// A text that can be selected in a list, with a number in front of it if one is set. It only asks its parent to be
// selected. The parent decides, and sends CtlTextSelectableSelect.
#pragma once

#include <string>

#include "Engine/Controls/CtlBtn.h"

FrameProcedure CtlTextSelectableProc;  // creation parameter: a CodedString, or nothing

enum CtlTextSelectableStyle : uint32_t {
    kCtlSelectableActsOnRelease = 0x800,
    kCtlSelectableIsOneLine = 0x1000,
    kCtlSelectableFollowsMouse = 0x2000,  // asks to be selected as soon as the pointer is on it
};
enum CtlTextSelectableNotify : uint32_t {
    kCtlSelectableMustDeselect = 6,  // is selected, but can't be any more
    kCtlSelectableWantsSelect = 7,   // the player has clicked it, or pointed at it
    kCtlSelectableActivated = 8,     // data: FrameMouseMsg
    kCtlSelectableArrived = 9,  // the text is decoded; data: 0, or FrLanguage::isPreview after a change of language
};

constexpr CtlMessage<void()> CtlTextSelectableDeselect{64};  // only for a selected text
constexpr CtlMessage<void()> CtlTextSelectableSelect{65};    // only for a selectable text that isn't selected yet
struct CtlNumberInFront {
    static constexpr int32_t kNone = -1;
    int32_t number = kNone;
    float width = 0;  // the width of the number's column
    bool operator==(const CtlNumberInFront&) const = default;
};
constexpr CtlMessage<CtlNumberInFront()> CtlTextSelectableGetNumber{66};
constexpr CtlMessage<bool()> CtlTextSelectableIsSelectable{67};
constexpr CtlMessage<bool()> CtlTextSelectableIsSelected{68};
constexpr CtlMessage<std::u16string()> CtlTextSelectableGetText{69};
constexpr CtlMessage<void(CtlNumberInFront)> CtlTextSelectableSetNumber{70};
constexpr CtlMessage<void(bool)> CtlTextSelectableSetSelectable{71};
constexpr CtlMessage<void(CodedString)> CtlTextSelectableSetText{72};          // null: none
constexpr CtlMessage<void(const char16_t*)> CtlTextSelectableSetBaseText{73};  // shown as it is; null: none

// Messages that a skin can answer instead of the control.
constexpr CtlMessage<void(CtlCaption)> CtlTextSelectableDrawText{74};
constexpr CtlMessage<void(CtlCaption)> CtlTextSelectableDrawNumber{75};
constexpr CtlMessage<void(FrPaint)> CtlTextSelectableDrawSelection{76};

// These return whether `a` comes after `b`. Digits are compared as numbers: "Item 9" comes before "item 10". The case
// and the accents of Latin letters don't count.
bool CtlTextSelectableCompare(HFrame a, HFrame b);
bool CtlTextSelectableCompareNumeric(const char16_t* a, const char16_t* b);
