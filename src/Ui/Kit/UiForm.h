// Windows that are filled in, and what they are put together from, in the one look that the screens share. The parts
// stand where the window's form says, in content file 96337, by their names.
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
#include "Ui/Kit/UiWindow.h"

class UiForm : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

protected:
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
};
