#include <cmath>

#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Text/Text.h"
#include "Host/HostWindow.h"
#include "Net/Client/Gc.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiLogin.h"
#include "Ui/UiScreens.h"
#include "Ui/UiScreenshot.h"

namespace {

enum Child : int32_t { kGame = 2, kExit = 3, kRestore = 4, kMinimize = 5 };
enum Key : uint32_t { kHideKey = 'H', kScreenshotKey = 174, kEnglishKey = 187 };  // the last two are commands

void SaveWindowPlace(const EvtInfo&, const void*) {
    if (GrDeviceGetMode(nullptr) != GrDevMode::kWindowed) return;
    PrefSetValue(kPrefWindowPosX, GrDeviceGetSetting(nullptr, GrDevSetting::kLeft));
    PrefSetValue(kPrefWindowPosY, GrDeviceGetSetting(nullptr, GrDevSetting::kTop));
}

void SaveWindowSize() {
    const bool isWindowed = GrDeviceGetMode(nullptr) == GrDevMode::kWindowed;
    PrefSetFlag(kPrefWindowed, isWindowed);
    PrefSetValue(isWindowed ? kPrefWindowSizeX : kPrefScreenSizeX, GrDeviceGetSetting(nullptr, GrDevSetting::kWidth));
    PrefSetValue(isWindowed ? kPrefWindowSizeY : kPrefScreenSizeY, GrDeviceGetSetting(nullptr, GrDevSetting::kHeight));
}

// Some screens have room for small letters only.
void ChooseTextSize() {
    constexpr uint32_t kLeastWidth = 801, kLeastHeight = 601;
    const bool isSmall = GrDeviceGetSetting(nullptr, GrDevSetting::kWidth) < kLeastWidth ||
                         GrDeviceGetSetting(nullptr, GrDevSetting::kHeight) < kLeastHeight;
    const int32_t size = isSmall ? -1 : PrefGetEnum(kPrefUiScale);
    if (size != FrameGetTextSize()) FrameSetTextSize(size);
}

bool FillsScreen() {
    return GrDeviceGetMode(nullptr) == GrDevMode::kFullScreen || GrDeviceGetSetting(nullptr, GrDevSetting::kBorderless);
}

void LeaveFullScreen() {
    GrDeviceSetModeSetting(nullptr, GrDevMode::kWindowed, GrDevSetting::kBorderless, 0);
    GrDeviceSetMode(nullptr, GrDevMode::kWindowed);
}

void LoadCursors() {
    constexpr FrHotSpot kMiddle = {16, 16};
    FrameCursorDefine(kFrCursorArrow, FileIdToName(8957), {});
    FrameCursorDefine(kFrCursorLink, FileIdToName(134682), {8, 0});
    FrameCursorDefine(kFrCursorSizeX, FileIdToName(134688), kMiddle);
    FrameCursorDefine(kFrCursorSizeY, FileIdToName(134690), kMiddle);
    FrameCursorDefine(kFrCursorSizeUp, FileIdToName(134692), kMiddle);
    FrameCursorDefine(kFrCursorSizeDown, FileIdToName(134694), kMiddle);
}

void LoadMessageIcons() {
    HFrameImageList icons = FrameImageListLoad({.format = kImgArgb8888}, {64, 64}, {256, 64}, FileIdToName(144535), 3);
    DlgMsgSetIconImageList(icons);
    HandleClose(icons);
}

class Root : public UiWindow {
    void OnCreate(UserWord) override {
        EvtHandlerAdd(EvtType::kWindowMoved, SaveWindowPlace);
        FrameSubscribe(Frame(), kFrUpdate);
        Listen(kUiOpenUrl, [this](const std::string& address) { UiWebAsk(Frame(), address.c_str()); });
        FrameSubscribe(Frame(), kFrScreenChanged);
        ChooseTextSize();
        LoadMessageIcons();
        LoadCursors();
        UiReauthDialogSetProc(UiReauthScreenProc);
        FrameKeyRegister(Frame(), kScreenshotKey, kFrKeyFirst | kFrKeyAnyModifiers);
        FrameKeyRegister(Frame(), kEnglishKey, kFrKeyFirst | kFrKeyAnyModifiers);
        FrameKeyRegister(Frame(), kHideKey, kFrKeyFirst | kFrKeyCtrl | kFrKeyShift);
        for (auto [child, style, name] :
             {std::tuple(kExit, 0u, u"BtnExit"), std::tuple(kRestore, uint32_t(kUiCaptionRestores), u"BtnRestore"),
              std::tuple(kMinimize, uint32_t(kUiCaptionMinimizes), u"BtnMin")})
            FrameCreate(Frame(), style, child, UiArtCaptionButton, 0, name);
        FrameSetSortKey(FrameCreate(Frame(), 0, kGame, UiGameProc, 0, u"Game"), -1);
    }
    void OnDestroy() override { EvtHandlerRemove(EvtType::kWindowMoved, SaveWindowPlace); }

    // Windows have such buttons of their own.
    void OnArrange(const FrArrange&) override {
        for (Child button : {kExit, kRestore, kMinimize}) FrameShow(FrameGetChild(Frame(), button), FillsScreen());
        SaveWindowSize();
    }
    void OnScreenChanged() override { ChooseTextSize(); }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        switch (notify.childId) {
            case kExit: EvtQuit(); break;
            case kRestore: LeaveFullScreen(); break;
            case kMinimize: HostWindowMinimize(GrDeviceGetWindow(nullptr)); break;
        }
    }

    void OnKeyDown(const FrameKeyMsg& key) override {
        switch (key.code) {
            case kScreenshotKey:
                UiScreenshotBegin(!(key.modifiers & kEvtCtrl));
                FrameSubscribe(Frame(), kFrAfterDraw);
                break;
            case kEnglishKey: UiLanguagePreviewEnglish(); break;
            case kHideKey: FrameRenderCacheEnable(std::exchange(m_isHidden, !m_isHidden)); break;
        }
    }
    void OnKeyUp(const FrameKeyMsg& key) override {
        if (key.code == kEnglishKey) UiLanguageEndPreviews();
    }
    void OnAfterDraw() override {
        UiScreenshotFinish();
        FrameUnsubscribe(Frame(), kFrAfterDraw);
    }

    // What must go on with every frame.
    void OnUpdate(const FrUpdate& update) override {
        DnPump();
        TextCacheUpdate(uint32_t(std::lrint(update.stepTime * 1000)));
        TextBufferRelease();
        GcFlushSends();
        SndUpdate();
    }

    bool m_isHidden = false;  // the interface, until the player wants it back
};

}  // namespace

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Root>(msg, data, result); }
