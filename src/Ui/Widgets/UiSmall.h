// Small controls that windows place by the dozen.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// A title with a button that opens and closes its group. Create parameter: the title, a CodedString.
FrameProcedure UiCtlGroupHeaderProc;
enum UiGroupHeaderStyle : uint32_t { kUiHeaderStaysOpen = 0x400, kUiHeaderTitleIgnoresMouse = 0x800 };
enum UiGroupHeaderNotify : uint32_t {
    kUiHeaderToggled = 6,  // data: whether it is open
    kUiHeaderTitleArrived = 7,
};
constexpr CtlMessage<bool()> UiGroupHeaderIsOpen{64};
constexpr CtlMessage<std::u16string()> UiGroupHeaderGetTitle{65};  // as it is shown
constexpr CtlMessage<void(bool)> UiGroupHeaderSetOpen{66};
constexpr CtlMessage<void(CodedString)> UiGroupHeaderSetTitle{67};

FrameProcedure UiCtlSeparatorProc;
enum UiSeparatorStyle : uint32_t {
    kUiSeparatorIsFaint = 0x400,
    kUiSeparatorIsThick = 0x800,
    kUiSeparatorIsVertical = 0x1000,
};

// A button that stays down, as for a menu. A procedure on top of it draws its parts; the create parameter is the value
// that goes with its picture.
FrameProcedure UiCtlToggleProc;
constexpr uint32_t kUiToggleIsPicture = 0x400;  // a style: no face, and the mouse doesn't see it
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

// On CtlTextProc. It nearly fades away while the mouse is over a neighbour, at first that of id 0.
FrameProcedure UiCtlTextShyProc;
constexpr CtlMessage<void(int32_t)> UiTextShyWatch{72};

FrameProcedure UiCtlBulletProc;
constexpr CtlMessage<void(bool)> UiBulletSetOn{68};  // as it is at first

// A band that marches around the frame.
FrameProcedure UiCtlAnimSelectionProc;
constexpr uint32_t kUiSelectionIsFine = 0x400;  // a style: thinner and slower

// A label, and at the right a value.
FrameProcedure UiCtlStatProc;
constexpr CtlMessage<void(CodedString)> UiStatSetLabel{64};
constexpr CtlMessage<void(CodedString)> UiStatSetText{65};
constexpr CtlMessage<void(int32_t)> UiStatSetNumber{66};

// On CtlTextProc. With kCtlTextIsMiddle a heading keeps half a line free above and below.
FrameProcedure UiCtlHeadingTextProc;
FrameProcedure UiCtlSmallTextProc;
FrameProcedure UiCtlTitledPanelProc;  // FrameSetTitle
FrameProcedure UiCtlSliderSkinProc;   // on CtlSliderProc

// In place of what can't be shown until the player has logged in again.
FrameProcedure UiReauthProc;
