#include "Ui/Game/Common/GmParts.h"

#include "Engine/Controls/CtlMarkup.h"

CodedString GmText::Escaped(std::u16string_view text) { return TextEncodePlain(CtlTextMlQuote(text).c_str()); }
CodedString GmText::EscapedWithWhatFollows(CodedString text) { return TextConcat(TextEncodePlain(u"<quote>"), text); }

namespace {
HFrame CreateButton(HFrame parent, int32_t id, uint32_t style, TextId text, const char16_t* name) {
    return FrameCreate(parent, style, id, UiCtlBtnProc, text == kTextNone ? 0 : UserWord(TextEncodeId(text)), name);
}
}  // namespace

HFrame GmWindow::AddText(int32_t id, uint32_t style, CodedString text, const char16_t* name) const {
    return FrameCreate(Frame(), style, id, CtlTextProc, UserWord(text), name);
}
HFrame GmWindow::AddMarkup(int32_t id, uint32_t style, CodedString text, const char16_t* name) const {
    return FrameIgnoreMouse(FrameCreate(Frame(), style, id, CtlTextMlProc, UserWord(text), name));
}
HFrame GmWindow::AddButton(int32_t id, uint32_t style, TextId text, const char16_t* name) const {
    return CreateButton(Frame(), id, style | kUiBtnHasFace, text, name);
}
HFrame GmWindow::AddCheckBox(int32_t id, uint32_t style, TextId text, const char16_t* name) const {
    const bool isRadio = style & kCtlBtnIsRadio;
    return CreateButton(Frame(), id, isRadio ? style : style | kCtlBtnIsCheckBox, text, name);
}

Vec2 GmGetWholeScreenSize(HFrame frame) {
    while (FrameGetParent(frame)) frame = FrameGetParent(frame);
    return FrameGetPlacement(frame).parentSize;
}

UserWord GmSingleClickProc(const FrameMsg& msg, void* data, void* result) {
    const bool isClick = msg.code == kFrMouseDown || msg.code == kFrMouseMove || msg.code == kFrMouseUp;
    if (!isClick) return FrameDefaultProc(msg, data, result);
    UserWord& isIgnored = *msg.user;
    if (msg.code == kFrMouseDown) isIgnored = FrameData<FrameMouseMsg>(data).isDoubleClick;
    return isIgnored ? 0 : FrameDefaultProc(msg, data, result);
}
