// Shows marked-up text, with pictures, and with links that players can click. CtlMarkup.h describes the tags.
#pragma once

#include <span>
#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure CtlTextMlProc;  // creation parameter: a CodedString, or nothing

enum CtlTextMlControlStyle : uint32_t {
    kCtlTextMlIsOneLine = 0x800,
    kCtlTextMlTakesOutLinks = 0x1000,  // links aren't shown; the parent gets them with kCtlTextMlLinks
};
struct CtlTextMlLink {
    uint32_t link;  // 7 for "<a=7>"
    std::u16string text;
};
enum CtlTextMlNotify : uint32_t {
    kCtlTextMlLinks = 6,          // data: std::vector<CtlTextMlLink>, the links taken out of a new text
    kCtlTextMlLinkActivated = 7,  // data: CtlTextMlLink::link
    kCtlTextMlArriving = 8,  // answer: the decoded text, as std::u16string; the parent can change it before it is shown
    kCtlTextMlArrived = 9,   // data: 0, or FrLanguage::isPreview after a change of language
};

struct CtlTextMlPictured {
    CodedString text;
    std::span<const char16_t* const> images;  // textures for "<img=0>" and so on
};
constexpr CtlMessage<void()> CtlTextMlArriveAgain{64};  // decodes the text again, and sends kCtlTextMlArriving again
constexpr CtlMessage<std::u16string(uint32_t)> CtlTextMlGetLinkText{65};
constexpr CtlMessage<std::u16string()> CtlTextMlGetTextAfterMark{66};   // the decoded text, with its tags
constexpr CtlMessage<std::u16string()> CtlTextMlGetTextBeforeMark{67};  // the coded string
constexpr CtlMessage<void(GrArgb)> CtlTextMlSetLinkColor{68};
constexpr CtlMessage<void(uint32_t)> CtlTextMlSetLinkGlyphFlags{69};
constexpr CtlMessage<void(GrArgb)> CtlTextMlSetLinkHoverColor{70};
constexpr CtlMessage<void(GrArgb)> CtlTextMlSetColor{71};
constexpr CtlMessage<void(bool)> CtlTextMlSetAsksParent{72};  // whether to send kCtlTextMlArriving
constexpr CtlMessage<void(uint32_t)> CtlTextMlSetGlyphFlags{73};
constexpr CtlMessage<void(CodedString)> CtlTextMlSetText{75};
constexpr CtlMessage<void(CtlTextMlPictured)> CtlTextMlSetPicturedText{76};
