// Windows with fields to fill in. Their parts have the look that all screens share. The window's form in content file
// 96337 places the parts by their names. Dialogs that are only as large as their texts stack their parts instead
// (UiStackForm).
//
//     class Rename : public UiForm {
//         void OnCreate(UserWord) override {
//             AddLabel(kNameLabel, u"TxtName", kTextName);
//             AddEditBox(kName, u"EditName", kNameSize);
//             FrameSetForm(Frame(), u"Rename");
//         }
//     };
#pragma once

#include "Engine/Text/Text.h"
#include "Ui/Kit/UiStack.h"

class UiForm : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

protected:
    explicit UiForm(uint32_t partStyle = 0) : m_partStyle(partStyle) {}  // a style that all parts get

    HFrame AddTitle(int32_t id, const char16_t* name, TextId text) const;
    HFrame AddLabel(int32_t id, const char16_t* name, TextId text) const;        // the label of a box
    HFrame AddMarkup(int32_t id, const char16_t* name, CodedString text) const;  // CtlTextMl.h
    HFrame AddEditBox(int32_t id, const char16_t* name, uint32_t size, uint32_t style = 0) const;
    HFrame AddButton(int32_t id, const char16_t* name, TextId text, uint32_t style = 0) const;
    HFrame AddLink(int32_t id, const char16_t* name, TextId text) const;  // a CtlTextBtn
    static void DressLink(HFrame link);

    // While the window waits for a server, it takes no input. The player can only cancel: kDlgMsgCancel from the child
    // `dialogId`. CloseWaitDialog doesn't enable the window again, because it may show an error first.
    void DisableAndOpenWaitDialog(int32_t dialogId) const;
    void CloseWaitDialog(int32_t dialogId) const;

private:
    uint32_t m_partStyle;
};

class UiStackForm : public UiStacksChildren<UiForm> {
protected:
    explicit UiStackForm(float width = 404) : UiStacksChildren(kUiStacked), m_width(width) {}  // the width of the texts

    virtual void StackParts(UiStack& stack) const = 0;
    void StackEditBox(UiStack& stack, int32_t id, float width = 0) const;               // 0: as wide as the texts
    void StackButtons(UiStack& stack, std::initializer_list<int32_t> fromRight) const;  // in a row at the bottom
    float HalfLine() const { return LineHeight() / 2; }

private:
    void StackChildren(UiStack& stack) const final;
    void OnMeasure(const FrMeasure& measure) override;

    float m_width;
};
