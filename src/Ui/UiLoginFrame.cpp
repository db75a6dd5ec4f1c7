#include "Engine/Controls/CtlText.h"
#include "Ui/UiLogin.h"
#include "Ui/UiLook.h"
#include "Ui/UiScreens.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kLogo = 1, kDialog = 11 };
constexpr TextId kTextGame = 17;

class LoginFrame : public UiWindow {
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), 0, kFrTakesAll);
        HFrame logo = FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsOneLine, kLogo, CtlTextProc,
                                  UserWord(TextEncodeId(kTextGame)), u"Logo");
        FrameSetFont(logo, kUiFontBanner);
        FrameCreate(Frame(), 0, kDialog, UiLoginDialogProc, 0, u"Login");
        FrameSetForm(Frame(), u"ActFrLogin");
    }

    void OnFocus(bool hasFocus) override {
        if (hasFocus) UiLoginDialogFocus(FrameGetChild(Frame(), kDialog));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kDialog && notify.code == kUiLoginDialogDone)
            FrameNotifyParent(Frame(), kUiLoginFrameLoggedIn, notify.data);
    }
};

}  // namespace

UserWord UiLoginFrameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LoginFrame>(msg, data, result);
}
