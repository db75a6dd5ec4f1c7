#include "Settings/Pref.h"
#include "Ui/UiEvents.h"
#include "Ui/UiScreens.h"
#include "Ui/UiWindow.h"

namespace {

constexpr int32_t kPregame = 5;

class Game : public UiWindow {
    void OnCreate(UserWord) override {
        FrameSubscribe(Frame(), kUiQueryState);
        FrameCreate(Frame(), kFrFillsParent, kPregame, UiPregameProc);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kPregame && notify.code == kUiPregameLoggedIn) OnLoggedIn();
    }

    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code != kUiQueryState) return false;
        if (HFrame pregame = FrameGetChild(Frame(), kPregame)) FrameData<UiState>(result) = UiPregameGetState(pregame);
        return true;
    }

    // What the player has chosen before comes with the account.
    void OnLoggedIn() const {
        PrefsResetRemote();
        PrefLoadAccount(GcGetStoredPreferences());
        UiPregameShowCharacters(FrameGetChild(Frame(), kPregame));
    }
};

}  // namespace

UserWord UiGameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Game>(msg, data, result); }
