// Buttons: push buttons, check boxes and radio buttons (CtlBtn), and texts that can be clicked (CtlTextBtn).
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrText.h"

// CtlBtn. An underscore in the text marks the next letter as the button's key.
FrameProcedure CtlBtnProc;  // creation parameter: a CodedString, or nothing

enum CtlBtnStyle : uint32_t {
    kCtlBtnTakesEscape = 0x800,
    // Enter always presses the button. Space does so if the frame with the focus doesn't use it.
    kCtlBtnTakesEnter = 0x1000,
    kCtlBtnIsCheckBox = 0x2000,
    kCtlBtnActsOnPress = 0x4000,
    kCtlBtnHasNoIndicator = 0x8000,
    kCtlBtnIsRadio = 0x10000,  // one of a group of buttons, which reaches from one kCtlBtnStartsGroup to the next
    kCtlBtnStartsGroup = 0x20000,
    kCtlBtnIsWide = 0x40000,   // at least 3 times as wide as high
    kCtlBtnIsWider = 0x80000,  // at least 4.5 times as wide as high
    // At least 6 times as wide as high.
    kCtlBtnIsWidest = kCtlBtnIsWide | kCtlBtnIsWider,
    kCtlBtnTakesKeys = 0x100000,  // Enter and Space press the button if the frame with the focus doesn't use them
};
enum CtlBtnNotify : uint32_t { kCtlBtnActivated = 6, kCtlBtnChecked = 7, kCtlBtnUnchecked = 8 };
enum CtlBtnPart : uint32_t { kCtlBtnFace = 0, kCtlBtnIndicator = 1 };  // values of FrDrawElement::kind

constexpr CtlMessage<void()> CtlBtnActivate{64};
constexpr CtlMessage<void(bool)> CtlBtnSetChecked{65};  // doesn't notify the parent
constexpr CtlMessage<bool()> CtlBtnIsChecked{66};
constexpr CtlMessage<bool()> CtlBtnIsPressed{67};
constexpr CtlMessage<void(uint32_t)> CtlBtnSetImage{68};  // the image's index in the image list
constexpr CtlMessage<void(HFrameImageList)> CtlBtnSetImageList{69};
constexpr CtlMessage<void(CodedString)> CtlBtnSetText{70};
constexpr CtlMessage<void(float)> CtlBtnSetBlinking{71};            // seconds between changes; 0: doesn't blink
constexpr CtlMessage<void(const char16_t*)> CtlBtnSetBaseText{72};  // shown as it is, in any language

// Messages that a skin can answer instead of the button.
struct CtlCaption {
    FrText text;
    bool isHidden = false;              // true while a blinking button hides its text
    Array<HGrModel>* models = nullptr;  // gets the models of the drawn text; may be null
};
struct CtlBtnIndicatorSize {
    float height, width, spacing;
};
constexpr CtlMessage<void(CtlCaption)> CtlBtnDrawCaption{73};
constexpr CtlMessage<CtlBtnIndicatorSize()> CtlBtnGetIndicatorSize{74};

// CtlTextBtn.
FrameProcedure CtlTextBtnProc;  // creation parameter: a CodedString, or nothing

enum CtlTextBtnStyle : uint32_t { kCtlTextBtnActsOnPress = 0x800, kCtlTextBtnHasTint = 0x1000 };
enum CtlTextBtnNotify : uint32_t {
    kCtlTextBtnActivated = 6,
    kCtlTextBtnHover = 7,    // data: 1 when the pointer enters the text, 0 when it leaves it
    kCtlTextBtnArrived = 8,  // the text has been decoded; data: 0, or FrLanguage::isPreview after a change of language
};

constexpr CtlMessage<void()> CtlTextBtnActivate{64};
constexpr CtlMessage<GrArgb()> CtlTextBtnGetColor{65};
constexpr CtlMessage<GrArgb()> CtlTextBtnGetHoverColor{66};
constexpr CtlMessage<std::u16string()> CtlTextBtnGetText{67};
constexpr CtlMessage<void(GrArgb)> CtlTextBtnSetColor{69};
constexpr CtlMessage<void(uint32_t)> CtlTextBtnSetGlyphFlags{70};
constexpr CtlMessage<void(GrArgb)> CtlTextBtnSetHoverColor{71};
constexpr CtlMessage<void(GrArgb)> CtlTextBtnSetTint{72};
constexpr CtlMessage<void(CodedString)> CtlTextBtnSetText{73};
constexpr CtlMessage<void(std::u16string_view)> CtlTextBtnSetBaseText{74};
