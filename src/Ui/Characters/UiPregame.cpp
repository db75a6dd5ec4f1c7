#include "Ui/Characters/UiPregame.h"

#include "Engine/Archive/File.h"
#include "Engine/Sound/Sound.h"
#include "Net/File/FcApi.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t { kLogin = 0, kCharacters = 1 };
constexpr float kFadeSeconds = 0.25f;
constexpr uint32_t kWelcomeSound = 96693, kMusic = 134812;
constexpr uint32_t kMusicTimer = 2;

class Pregame : public UiWindow {
    void OnCreate(UserWord page) override {
        FrameSetCached(Frame(), false);  // what lies behind the screens stays when the interface is hidden
        UiPregamePage(page) == UiPregamePage::kLogin ? ShowLogin(0) : ShowCharacters();
        SndStopAll(500);
        FcRequestFiles({&kMusic, 1}, kFcNormal | kFcPostWhenDone);
        SndPlay(FileIdToName(kWelcomeSound), kSndChannelWorld | kSndNoHandle);
        FrameSetTimer(Frame(), kMusicTimer, 0);
    }

    // The music begins when it has arrived.
    void OnTimer(const FrTimer& timer) override {
        if (timer.id != kMusicTimer) return;
        if (FileArchiveHasName(nullptr, FileIdToName(kMusic)))
            SndPlay(FileIdToName(kMusic), kSndChannelMusic | kSndNoHandle);
        else
            FrameSetTimer(Frame(), kMusicTimer, 1);
    }

    void OnPaint(const FrBuildContent& build) override {
        if (build.Wants(kFrLayerFace)) UiAddBackdrop(Frame(), build.Client(), kFrLayerFace);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kLogin && notify.code == kUiLoginFrameLoggedIn)
            FrameNotifyParent(Frame(), kUiPregameLoggedIn, notify.data);
        if (notify.childId == kLogin && notify.code == kUiLoginFrameCreateAccount)
            FrameNotifyParent(Frame(), kUiPregameCreateAccount);
        if (notify.childId != kCharacters) return;
        if (notify.code == kUiChSelectPlay) FrameNotifyParent(Frame(), kUiPregamePlay, notify.data);
        if (notify.code == kUiChSelectLogOut) {
            FrameDestroy(notify.child);
            UiLogOut();
            ShowLogin(kFadeSeconds);
        }
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiPregameGetState: UiPregameGetState.Answer(result) = GetState(); return true;
            case UiPregameLogIn:
                UiLoginFrameLogIn(FrameGetChild(Frame(), kLogin), UiPregameLogIn.Read(data));
                return true;
            case UiPregameShowCharacters: ShowCharacters(); return true;
        }
        return false;
    }

    UiState GetState() const {
        if (FrameGetChild(Frame(), kCharacters)) return UiState::kCharacters;
        return FrameGetChild(Frame(), kLogin) ? UiState::kLogin : UiState::kBetween;
    }

    void ShowLogin(float fadeSeconds) const {
        if (HFrame old = FrameGetChild(Frame(), kLogin)) FrameDestroy(old);  // it may still be fading out
        Show(kLogin, UiLoginFrameProc, fadeSeconds);
    }
    void ShowCharacters() const {
        if (HFrame login = FrameGetChild(Frame(), kLogin)) {
            FrameEnable(login, false);
            FrameFade(login, kFrFadeDestroys, 1, 0, kFadeSeconds);
        }
        Show(kCharacters, UiChSelectProc, kFadeSeconds);
    }
    void Show(Child child, FrameProc proc, float fadeSeconds) const {
        HFrame screen = FrameCreate(Frame(), kFrFillsParent, child, proc);
        FrameFade(screen, kFrFadeFromStart | kFrFadeTakesFocus, 0, 1, fadeSeconds);
    }
};

}  // namespace

UserWord UiPregameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Pregame>(msg, data, result);
}
