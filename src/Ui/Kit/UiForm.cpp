#include "Ui/Kit/UiForm.h"

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"

HFrame UiForm::AddTitle(int32_t id, const char16_t* name, TextId text) const {
    HFrame title = FrameCreate(Frame(), kCtlTextIsCentered, id, CtlTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(title, kUiFontTitle);
    return title;
}

HFrame UiForm::AddLabel(int32_t id, const char16_t* name, TextId text) const {
    HFrame label = FrameCreate(Frame(), kCtlTextIsOneLine, id, CtlTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(label, kUiFontSmall);
    CtlTextSetColor(label, kUiQuietText);
    return label;
}

HFrame UiForm::AddText(int32_t id, const char16_t* name, CodedString text) const {
    HFrame paragraph = FrameCreate(Frame(), 0, id, CtlTextMlProc, UserWord(text), name);
    CtlTextMlSetLinkColor(paragraph, kUiLink);
    CtlTextMlSetLinkHoverColor(paragraph, kUiLinkHover);
    return paragraph;
}

HFrame UiForm::AddBox(int32_t id, const char16_t* name, uint32_t size, uint32_t style) const {
    HFrame box = FrameCreate(Frame(), style, id, UiCtlEditFieldProc, 0, name);
    CtlEditSetMaxCount(box, size);
    return box;
}

HFrame UiForm::AddButton(int32_t id, const char16_t* name, TextId text, uint32_t style) const {
    HFrame button = FrameCreate(Frame(), style | kUiBtnHasFace, id, UiCtlBtnProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(button, kUiFontButton);
    return button;
}

HFrame UiForm::AddLink(int32_t id, const char16_t* name, TextId text) const {
    HFrame link = FrameCreate(Frame(), 0, id, CtlTextBtnProc, UserWord(TextEncodeId(text)), name);
    DressLink(link);
    return link;
}
void UiForm::DressLink(HFrame link) {
    FrameSetFont(link, kUiFontSmall);
    CtlTextBtnSetColor(link, kUiLink);
    CtlTextBtnSetHoverColor(link, kUiLinkHover);
    CtlTextBtnSetGlyphFlags(link, 0);
}

void UiForm::BeginWaiting(int32_t id) const {
    FrameEnable(Frame(), false);
    DestroyChild(id);
    FrameCreate(Frame(), 0, id, DlgNetCancel);
    FrameSubscribe(Frame(), kFrPosted);
}
void UiForm::EndWaiting(int32_t id) const {
    FrameUnsubscribe(Frame(), kFrPosted);
    DestroyChild(id);
}
