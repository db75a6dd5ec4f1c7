// Small controls that many windows use.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// A title with a button that opens and closes its group. Creation parameter: the title, a CodedString.
FrameProcedure UiCtlGroupHeaderProc;
enum UiGroupHeaderStyle : uint32_t { kUiHeaderStaysOpen = 0x400, kUiHeaderTitleIgnoresMouse = 0x800 };
enum UiGroupHeaderNotify : uint32_t {
    kUiHeaderToggled = 6,       // data: whether it is open
    kUiHeaderTitleArrived = 7,  // the title has been decoded; data: as for kCtlTextBtnArrived
};
constexpr CtlMessage<bool()> UiGroupHeaderIsOpen{64};
constexpr CtlMessage<std::u16string()> UiGroupHeaderGetTitle{65};  // the text that is shown
constexpr CtlMessage<void(bool)> UiGroupHeaderSetOpen{66};
constexpr CtlMessage<void(CodedString)> UiGroupHeaderSetTitle{67};

FrameProcedure UiCtlSeparatorProc;
enum UiSeparatorStyle : uint32_t {
    kUiSeparatorIsFaint = 0x400,
    kUiSeparatorIsThick = 0x800,
    kUiSeparatorIsVertical = 0x1000,
};

// A button that stays down, for example while its menu is open. A procedure on top of it draws the parts below. For the
// two picture parts, that procedure also gets the button's creation parameter, which says what to draw.
FrameProcedure UiCtlToggleProc;
constexpr uint32_t kUiToggleIsPicture = 0x400;  // a style: only a picture, which ignores the mouse
enum UiTogglePart : uint32_t {
    kUiToggleFaceOpen = 1,
    kUiToggleFace = 2,
    kUiToggleHighlight = 3,
    kUiTogglePictureOpen = 4,
    kUiTogglePicture = 5,
};
enum UiToggleNotify : uint32_t { kUiToggleClosed = 6, kUiToggleOpened = 7 };
constexpr CtlMessage<void(bool)> UiToggleSetHighlight{64};
constexpr CtlMessage<void(UserWord)> UiToggleSetValue{65};
constexpr CtlMessage<void(bool)> UiToggleSetOpen{66};

// Based on CtlTextProc. The text fades almost completely while the mouse is over one of its siblings. UiTextShyWatch
// chooses the sibling; at first it is the one with id 0.
FrameProcedure UiCtlTextShyProc;
constexpr CtlMessage<void(int32_t)> UiTextShyWatch{72};

FrameProcedure UiCtlBulletProc;
constexpr CtlMessage<void(bool)> UiBulletSetOn{68};  // true at first

// An animated band around the frame ("marching ants").
FrameProcedure UiCtlAnimSelectionProc;
constexpr uint32_t kUiSelectionIsThin = 0x400;  // a style: thinner and slower

// A label, with a value at the right.
FrameProcedure UiCtlStatProc;
constexpr CtlMessage<void(CodedString)> UiStatSetLabel{64};
constexpr CtlMessage<void(CodedString)> UiStatSetText{65};
constexpr CtlMessage<void(int32_t)> UiStatSetNumber{66};

// Based on CtlTextProc. With kCtlTextIsMiddle, a heading keeps half a line free above and below.
FrameProcedure UiCtlHeadingTextProc;
FrameProcedure UiCtlSmallTextProc;
FrameProcedure UiCtlTitledPanelProc;  // a panel with a title: FrameSetTitle
FrameProcedure UiCtlSliderSkinProc;   // based on CtlSliderProc

// Replaces the content of a window until the player has logged in again, with a button to do so.
FrameProcedure UiReauthProc;
