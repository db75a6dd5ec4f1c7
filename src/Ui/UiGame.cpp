#include "Client/Account/Friend.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Text/Text.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiAccountName.h"
#include "Ui/UiScreens.h"

namespace {

constexpr int32_t kPregame = 5;

class Game : public UiWindow {
public:
    Game() { MsCliStart(); }
    ~Game() override { MsCliStop(); }

private:
    void OnCreate(UserWord) override {
        FriendApiStart();
        Listen(kUiQueryState, &Game::TellState);
        HFrame pregame = FrameCreate(Frame(), kFrFillsParent, kPregame, UiPregameProc);
        // Only now: who logs out wants to stay out.
        if (const char16_t* password = ParamGetString(kParamPassword); *password) UiPregameLogIn(pregame, password);
        ParamEraseString(kParamPassword);
    }
    void OnDestroy() override { FriendApiStop(); }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kPregame) return;
        if (notify.code == kUiPregameLoggedIn) OnLoggedIn();
        if (notify.code == kUiPregameCreateAccount) CreateAccount();
    }

    void TellState(UiState& state) {
        if (HFrame pregame = FrameGetChild(Frame(), kPregame)) state = UiPregameGetState(pregame);
    }

    // Players make their accounts on the web; those of China have a page of their own.
    static void CreateAccount() {
        constexpr uint32_t kPage = 10, kChinaPage = 26;
        const bool isChina = UiTerritoryOf(InInstallGetTerritory()) != UiTerritory::kInternational &&
                             TextGetLanguage() == uint32_t(OsLanguage::kSimplifiedChinese);
        UiOpenWebLink(isChina ? kChinaPage : kPage);
    }

    // What the player has chosen before comes with the account.
    void OnLoggedIn() const {
        PrefsResetRemote();
        PrefLoadAccount(GcGetStoredPreferences());
        UiPregameShowCharacters(FrameGetChild(Frame(), kPregame));
        if (const int32_t region = GcGetHomeRegion(); region >= 0) {
            InInstallSetTerritory(uint32_t(region));
            PrefSetValue(kPrefTerritory, uint32_t(region));
        }
        CheckLanguage();
    }

    // Not every language is there for accounts of every region.
    void CheckLanguage() const {
        constexpr TextId kTextNotHere = 1382;
        const uint32_t language = UiLanguageGet(UiLanguageKind::kText);
        UiLanguageRefusal reason;
        if (UiLanguageCheckAvailable(language, UiLanguageKind::kText, &reason)) return;
        UiLanguageResetDefaults();
        if (reason == kUiLanguageOfAnotherRegion)
            UiMessageDialogCreate(FrameGetParent(Frame()), 0,
                                  TextEncodeFormat(kTextNotHere, {{10, TextEncodeId(LangGetNameId(language))}}));
    }
};

}  // namespace

UserWord UiGameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Game>(msg, data, result); }
