#include "Ui/Kit/UiForm.h"

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"

HFrame UiForm::AddTitle(int32_t id, const char16_t* name, TextId text) const {
    HFrame title =
        FrameCreate(Frame(), m_partStyle | kCtlTextIsCentered, id, CtlTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(title, kStyleLabel);  // kStyleTitle would be too large for a form
    return title;
}

HFrame UiForm::AddLabel(int32_t id, const char16_t* name, TextId text) const {
    HFrame label =
        FrameCreate(Frame(), m_partStyle | kCtlTextIsOneLine, id, CtlTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(label, kStyleSmall);
    CtlTextSetColor(label, kUiQuietText);
    return label;
}

HFrame UiForm::AddMarkup(int32_t id, const char16_t* name, CodedString text) const {
    return FrameCreate(Frame(), m_partStyle, id, CtlTextMlProc, UserWord(text), name);
}

HFrame UiForm::AddEditBox(int32_t id, const char16_t* name, uint32_t size, uint32_t style) const {
    HFrame box = FrameCreate(Frame(), m_partStyle | style, id, UiCtlEditFieldProc, 0, name);
    CtlEditSetMaxCount(box, size);
    return box;
}

HFrame UiForm::AddButton(int32_t id, const char16_t* name, TextId text, uint32_t style) const {
    HFrame button =
        FrameCreate(Frame(), m_partStyle | style | kUiBtnHasFace, id, UiCtlBtnProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(button, kStyleButton);
    return button;
}

HFrame UiForm::AddLink(int32_t id, const char16_t* name, TextId text) const {
    HFrame link = FrameCreate(Frame(), m_partStyle, id, CtlTextBtnProc, UserWord(TextEncodeId(text)), name);
    DressLink(link);
    return link;
}
void UiForm::DressLink(HFrame link) {
    FrameSetFont(link, kStyleSmall);
    CtlTextBtnSetColor(link, kUiLink);
    CtlTextBtnSetHoverColor(link, kUiLinkHover);
}

void UiForm::DisableAndOpenWaitDialog(int32_t dialogId) const {
    FrameEnable(Frame(), false);
    DestroyChild(dialogId);  // left from an earlier request, if that is still running
    FrameCreate(Frame(), 0, dialogId, DlgNetCancel);
    FrameSubscribe(Frame(), kFrPosted);
}
void UiForm::CloseWaitDialog(int32_t dialogId) const {
    FrameUnsubscribe(Frame(), kFrPosted);
    DestroyChild(dialogId);
}

constexpr float kMargin = 12;  // around the stacked parts

void UiStackForm::StackChildren(UiStack& stack) const {
    UiStack inner = stack;
    inner.Gap(kUiAllSides, kMargin);
    // Adds the margins at the end, so that each part compares its width only with those of the other parts.
    inner.neededSize = {};
    StackParts(inner);
    stack.neededSize = inner.neededSize + Vec2{2 * kMargin, 2 * kMargin};
}
void UiStackForm::OnMeasure(const FrMeasure& measure) {
    FrMeasure room = measure;
    room.width = std::min(room.width, m_width + 2 * kMargin);
    UiStacksChildren::OnMeasure(room);
}

void UiStackForm::StackEditBox(UiStack& stack, int32_t id, float width) const {
    constexpr float kPadding = 14;  // above and below the text together
    const float height = LineHeight() + kPadding;
    if (width > 0)
        stack.Place(Get(id), kUiLeftLine, UiFixed(width, height));
    else
        stack.Place(Get(id), kUiFullRow, {kMarginsFixedHeight, 0, height});
}

void UiStackForm::StackButtons(UiStack& stack, std::initializer_list<int32_t> fromRight) const {
    constexpr MarginsSize kButton = {kMarginsMinWidth, 120};
    UiStack row = stack;
    row.neededSize = {};
    for (int32_t button : fromRight) {
        row.Place(Get(button), kMarginsBottom | kMarginsRight | kMarginsSubtractWidth, kButton);
        row.Gap(kMarginsRight, 4);
    }
    stack.neededSize.x = std::max(stack.neededSize.x, row.neededSize.x);
    stack.Gap(kMarginsBottom, row.neededSize.y);
}
