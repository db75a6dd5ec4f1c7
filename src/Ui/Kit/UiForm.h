// Windows that are filled in, and what they are put together from, in the one look that the screens share. The parts
// stand where the window's form says, in content file 96337, by their names. Dialogs that are only as large as their
// texts stack them.
//
//     class Rename : public UiForm {
//         void OnCreate(UserWord) override {
//             AddLabel(kNameLabel, u"TxtName", kTextName);
//             AddBox(kName, u"EditName", kNameSize);
//             FrameSetForm(Frame(), u"Rename");
//         }
//     };
#pragma once

#include "Engine/Text/Text.h"
#include "Ui/Kit/UiStack.h"

class UiForm : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

protected:
    explicit UiForm(uint32_t partStyle = 0) : m_partStyle(partStyle) {}

    HFrame AddTitle(int32_t id, const char16_t* name, TextId text) const;
    HFrame AddLabel(int32_t id, const char16_t* name, TextId text) const;      // of a box
    HFrame AddText(int32_t id, const char16_t* name, CodedString text) const;  // marked up, with links: CtlTextMl.h
    HFrame AddBox(int32_t id, const char16_t* name, uint32_t size, uint32_t style = 0) const;
    HFrame AddButton(int32_t id, const char16_t* name, TextId text, uint32_t style = 0) const;
    HFrame AddLink(int32_t id, const char16_t* name, TextId text) const;  // CtlTextBtn
    static void DressLink(HFrame link);

    // While the servers are asked, the window takes nothing but the wish to cancel: kDlgMsgCancel of the child `id`.
    void BeginWaiting(int32_t id) const;
    void EndWaiting(int32_t id) const;

private:
    uint32_t m_partStyle;
};

class UiStackForm : public UiStacked<UiForm> {
protected:
    explicit UiStackForm(float width = 404) : UiStacked(kUiStacked), m_width(width) {}  // of its texts

    virtual void StackParts(UiStack& stack) const = 0;
    void StackBox(UiStack& stack, int32_t id, float width = 0) const;                   // 0: as wide as the texts
    void StackButtons(UiStack& stack, std::initializer_list<int32_t> fromRight) const;  // at the bottom
    float HalfLine() const { return LineHeight() / 2; }

private:
    void Stack(UiStack& stack) const final;
    void OnMeasure(const FrMeasure& measure) override;

    float m_width;
};
