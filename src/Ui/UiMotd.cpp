#include "Engine/Controls/CtlText.h"
#include "Ui/UiLogin.h"
#include "Ui/UiLook.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kTitle = 0 };
constexpr TextId kTextTitle = 33250;

class Motd : public UiWindow {
    void OnCreate(UserWord) override {
        HFrame title = FrameCreate(Frame(), 0, kTitle, CtlTextProc, UserWord(TextEncodeId(kTextTitle)), u"Announce");
        FrameSetFont(title, kUiFontTitle);
        FrameSetAlpha(Frame(), 0);
    }
};

}  // namespace

UserWord UiMotdProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Motd>(msg, data, result); }
