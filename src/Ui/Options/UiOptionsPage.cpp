#include "Ui/Options/UiOptionsPage.h"

#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiSmall.h"

HFrame UiOptionsPage::Add(int32_t id, FrameProc proc, uint32_t style, TextId text, const char16_t* name) const {
    if (!name) style |= kFrArrangedByParent | kFrSizesParent;
    return FrameCreate(Frame(), style, id, proc, text == kTextNone ? 0 : UserWord(TextEncodeId(text)), name);
}

HFrame UiOptionsPage::AddHeader(int32_t id, TextId text, const char16_t* name) const {
    return Add(id, UiCtlHeadingTextProc, 0, text, name);
}
HFrame UiOptionsPage::AddLabel(int32_t id, TextId text, const char16_t* name, uint32_t style) const {
    return Add(id, CtlTextProc, style | kCtlTextIsMiddle, text, name);
}
HFrame UiOptionsPage::AddNote(int32_t id, TextId text, const char16_t* name, uint32_t style) const {
    const HFrame note = Add(id, CtlTextProc, style, text, name);
    CtlTextSetColor(note, kUiQuietText);
    return note;
}
HFrame UiOptionsPage::AddCheckBox(int32_t id, TextId text, const char16_t* name) const {
    return Add(id, UiCtlBtnProc, kCtlBtnIsCheckBox, text, name);
}
HFrame UiOptionsPage::AddButton(int32_t id, TextId text, const char16_t* name, uint32_t style) const {
    return Add(id, UiCtlBtnProc, style | kUiBtnHasFace | kCtlBtnIsWider, text, name);
}
HFrame UiOptionsPage::AddDropList(int32_t id, const char16_t* name) const {
    return Add(id, UiCtlDropListProc, kCtlDropListIsOneLine, kTextNone, name);
}
HFrame UiOptionsPage::AddSlider(int32_t id, int32_t maximum, const char16_t* name) const {
    const HFrame slider = Add(id, UiCtlSliderSkinProc, 0, kTextNone, name);
    CtlSliderSetRange(slider, {0, maximum});
    return slider;
}

UiStack UiOptionsPage::StackInside(const FrArrange& page) {
    UiStack stack(page);
    for (uint32_t side : {kMarginsLeft, kMarginsRight}) stack.Gap(side, 12);
    for (uint32_t side : {kMarginsTop, kMarginsBottom}) stack.Gap(side, 8);
    return stack;
}

uint32_t UiOptionsPage::ValueOf(int32_t list) const {
    return CtlDropListGetItemValue(Get(list), CtlDropListGetSelection(Get(list)));
}
