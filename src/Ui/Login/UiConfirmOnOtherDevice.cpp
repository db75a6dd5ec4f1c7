// Asks the player to confirm the login on another device: UiConfirmOnOtherDeviceProc of UiLogin.h.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t { kText = 0, kCancel = 1 };
constexpr TextId kTextConfirm = 88922;

class ConfirmOnOtherDevice : public UiStackForm {
    void OnCreate(UserWord) override {
        AddMarkup(kText, u"TxtConfirm", TextEncodeId(kTextConfirm));
        AddButton(kCancel, u"BtnCancel", kTextCancel, kCtlBtnTakesEscape);
        FrameSubscribe(Frame(), kFrPosted);
    }
    void StackParts(UiStack& stack) const override {
        stack.Place(Get(kText), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        StackButtons(stack, {kCancel});
    }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kAccountPage = 10;
        if (notify.childId == kText && notify.code == kCtlTextMlLinkActivated) UiOpenWebLink(kAccountPage);
        if (notify.childId != kCancel || notify.code != kCtlBtnActivated) return;
        FrameEnable(notify.child, false);
        CtlNotify(Frame(), kUiLoginStepCancelled);
    }

    void OnPostedMessage(const FrPosted& posted) override {
        constexpr uint32_t kRefused = 42, kTooLate = 241;
        GcLoginResult login;
        if (!UiReadPosted(posted, GcPosted::kLogin, login)) return;
        if (login.result == kRefused || login.result == kTooLate) CtlNotify(Frame(), kUiLoginStepCancelled);
    }
};

}  // namespace

UserWord UiConfirmOnOtherDeviceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ConfirmOnOtherDevice>(msg, data, result);
}
