#include "Engine/Archive/File.h"
#include "Ui/UiLogin.h"
#include "Ui/UiScreens.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kLogo = 1, kDialog = 11 };

class Logo : public UiWindow {
    void OnPaint(const FrBuildContent& build) override {
        constexpr ImgSize kSize = {512, 128};
        if (!build.Wants(kFrLayerImage)) return;
        const FileName name = FileIdToName(134737);
        FrameContentAddTexture(Frame(), build.Client(), {name, kSize}, {0, 0, kSize.width, kSize.height},
                               kFrLayerImage);
    }
};

class LoginFrame : public UiWindow {
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), 0, kFrTakesAll);
        FrameCreate(Frame(), 0, kLogo, UiWindowProc<Logo>, 0, u"Logo");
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
