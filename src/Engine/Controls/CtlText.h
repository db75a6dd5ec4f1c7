// A text that players only read, such as a label, a caption or a value. It gets no mouse messages.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure CtlTextProc;  // creation parameter: a CodedString, or nothing

enum CtlTextStyle : uint32_t {
    kCtlTextIsCentered = 0x1000,
    kCtlTextIsRight = 0x2000,
    kCtlTextIsBottom = 0x4000,
    kCtlTextIsMiddle = 0x8000,
    kCtlTextIsOneLine = 0x20000,  // keeps the height of a line even while it is empty
    kCtlTextHasTint = 0x40000,    // needed for CtlTextSetTint
};
enum CtlTextNotify : uint32_t { kCtlTextArrived = 6 };  // data: 0, or FrLanguage::isPreview after a change of language

constexpr CtlMessage<std::u16string()> CtlTextGetCodedText{64};
constexpr CtlMessage<GrArgb()> CtlTextGetColor{65};
constexpr CtlMessage<std::u16string()> CtlTextGetText{66};  // the text as it is shown
constexpr CtlMessage<void(GrArgb)> CtlTextSetTint{67};      // multiplies the colour; fast enough for fades and flashes
constexpr CtlMessage<void(GrArgb)> CtlTextSetColor{68};     // 0: the text style's colour
constexpr CtlMessage<void(uint32_t)> CtlTextSetGlyphFlags{69};
constexpr CtlMessage<void(CodedString)> CtlTextSetText{70};
constexpr CtlMessage<void(const char16_t*)> CtlTextSetBaseText{71};  // shown as it is, in any language
