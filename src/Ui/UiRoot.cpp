// The root frame: UiRootProc of UiScreens.h.
#include "Const/ConstKey.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrPerf.h"
#include "Host/HostWindow.h"
#include "Net/Client/Gc.h"
#include "Net/Msg/Msg.h"
#include "Platform/EdReport.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiPump.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiLogin.h"
#include "Ui/Options/UiDevice.h"
#include "Ui/UiScreens.h"
#include "Ui/UiScreenshot.h"

namespace {

enum Key : uint32_t { kGraphsKey = kKeyF1 + 9, kHideKey = 'H' };  // kGraphsKey is F10

// Crash reports say whether the archive has this file.
constexpr uint32_t kReportMarkFile = 4;

void SaveWindowPlace(const EvtInfo&, const void*) {
    if (GrDeviceFillsScreen(nullptr)) return;
    PrefSetValue(kPrefWindowPosX, GrDeviceGetSetting(nullptr, GrDevSetting::kLeft));
    PrefSetValue(kPrefWindowPosY, GrDeviceGetSetting(nullptr, GrDevSetting::kTop));
}

// Uses small letters on small screens, and otherwise the size that the player chose.
void ChooseTextSize() {
    constexpr uint32_t kSmallWidth = 800, kSmallHeight = 600;
    const bool isSmall = GrDeviceGetSetting(nullptr, GrDevSetting::kWidth) <= kSmallWidth ||
                         GrDeviceGetSetting(nullptr, GrDevSetting::kHeight) <= kSmallHeight;
    const int32_t size = isSmall ? -1 : PrefGetEnum(kPrefUiScale);
    if (size != FrameGetTextSize()) FrameSetTextSize(size);
}

// Leaves full-screen mode, or gives a borderless window its borders back. A window that was borderless before
// full-screen mode is borderless again.
void LeaveFullScreen() {
    if (GrDeviceGetMode(nullptr) == GrDevMode::kWindowed)
        GrDeviceSetModeSetting(nullptr, GrDevMode::kWindowed, GrDevSetting::kBorderless, 0);
    else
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

void LoadMessageBoxIcons() {
    HFrameImageList icons = FrameImageListLoad({.format = kImgArgb8888}, {64, 64}, {256, 64}, FileIdToName(144535), 3);
    DlgMsgSetIconImageList(icons);
    HandleClose(icons);
}

// Graphs in the device's performance display. They take a sample every second.
class NetworkGraphs {
public:
    NetworkGraphs() {
        constexpr GrPerfSeries kTraffic[] = {{u"Bytes in", 0xFFCDCD00}, {u"Bytes out", 0xFF00CDCD}};
        constexpr GrPerfSeries kPing[] = {{u"Current", 0xFF00CDCD}, {u"Average", 0xFFFFFF00}};
        m_traffic = Owned(GrPerfGraphCreate(u"Network Traffic", kTraffic, 0, 2000));
        if (MsCliAllowsDeveloper()) m_ping = Owned(GrPerfGraphCreate(u"Ping (ms)", kPing, 0, 1000));
        EvtTimerAdd(OnTimer, UserWord(this), 0);
    }
    ~NetworkGraphs() { EvtTimerRemove(OnTimer, UserWord(this)); }

private:
    static void OnTimer(const EvtInfo&, const void* data) {
        const UserWord user = static_cast<const EvtTimerData*>(data)->user;
        const auto& graphs = *reinterpret_cast<NetworkGraphs*>(user);
        const float traffic[] = {float(MsgPerfGetRate(MsgTraffic::kReceived)),
                                 float(MsgPerfGetRate(MsgTraffic::kSent))};
        const float ping[] = {float(GcGetLatency().newest), float(GcGetLatency().average)};
        GrPerfGraphAddSample(graphs.m_traffic, traffic);
        if (graphs.m_ping) GrPerfGraphAddSample(graphs.m_ping, ping);
        EvtTimerAdd(OnTimer, user, 1);
    }

    Owned<HGrPerfGraph> m_traffic, m_ping;
};

// Korean law requires games to show their age rating once an hour.
class RatingNotice : public UiWindow {
    static constexpr float kFadeSeconds = 0.25f, kShownSeconds = 3.5f;

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        FrameSetSortKey(Frame(), 1);
        FrameFade(Frame(), kFrFadeFromStart, 0, 1, kFadeSeconds);
        FrameSetTimer(Frame(), 0, kShownSeconds);
    }
    void OnTimer(const FrTimer&) override { FrameFadeOutAndDestroy(Frame(), kFadeSeconds); }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kRating = {106033, {256, 128}};
        if (paint.Wants(kFrLayerImage)) UiDrawPicture(Frame(), paint.Client(), kRating, kFrLayerImage);
    }
};

class Root : public UiWindow {
    void OnCreate(UserWord) override {
        EvtHandlerAdd(EvtType::kWindowMoved, SaveWindowPlace);
        FrameSubscribe(Frame(), kFrUpdate);
        Listen(kUiOpenUrl, [this](const std::string& address) { UiWebOpenOrAsk(Frame(), address.c_str()); });
        Listen(kUiLeaveGame, MsCliCancelConnect);
        Listen(kUiCharactersShown, [this] { ShowRatingIn(1); });
        Listen(kUiLoginShown, [this] { FrameKillTimer(Frame(), kUiRootRatingTimer); });
        ExeSetReportInfo(FileExists(kReportMarkFile) ? 1 : 0);
        FrameSubscribe(Frame(), kFrScreenChanged);
        ChooseTextSize();
        LoadMessageBoxIcons();
        LoadCursors();
        UiReauthDialogSetProc(UiReauthScreenProc);
        FrameKeyRegister(Frame(), kCmdScreenshot, kFrKeyFirst | kFrKeyAnyModifiers);
        FrameKeyRegister(Frame(), kCmdEnglish, kFrKeyFirst | kFrKeyAnyModifiers);
        FrameKeyRegister(Frame(), kHideKey, kFrKeyFirst | kFrKeyCtrl | kFrKeyShift);
        FrameKeyRegister(Frame(), kGraphsKey, kFrKeyFirst | kFrKeyShift);
        FrameCreate(Frame(), 0, kUiRootExit, UiArtCaptionButton, 0, u"BtnExit");
        FrameCreate(Frame(), kUiCaptionRestores, kUiRootRestore, UiArtCaptionButton, 0, u"BtnRestore");
        FrameCreate(Frame(), kUiCaptionMinimizes, kUiRootMinimize, UiArtCaptionButton, 0, u"BtnMin");
        for (FrameProc proc : {UiRootChatProc, UiRootMenuProc}) FrameHandlerPush(Frame(), proc, 0);
        FrameSetSortKey(FrameCreate(Frame(), 0, kUiRootGame, UiGameProc, 0, u"Game"), -1);
        FrameSetForm(Frame(), u"UiRoot");
    }
    void OnDestroy() override {
        EvtHandlerRemove(EvtType::kWindowMoved, SaveWindowPlace);
        m_graphs.reset();
    }

    void ShowRatingIn(float seconds) const {
        FrameKillTimer(Frame(), kUiRootRatingTimer);
        FrameSetTimer(Frame(), kUiRootRatingTimer, seconds);
    }
    void OnTimer(const FrTimer& timer) override {
        if (timer.id != kUiRootRatingTimer) return;
        ShowRatingIn(3600);
        if (GcGetHomeRegion() != kGcRegionKorea || !PrefGetFlag(kPrefShowKoreanRatings) || Get(kUiRootRating)) return;
        FrameCreate(Frame(), kFrTopLevel, kUiRootRating, UiWindowProc<RatingNotice>, 0, u"RatingKorea");
        FrameSetForm(Frame(), u"UiRoot");  // places the new child
    }

    // Shows the buttons that close, restore and minimise the game only in full screen: a window has its own.
    void OnArrange(const FrArrange&) override {
        for (UiRootChild button : {kUiRootExit, kUiRootRestore, kUiRootMinimize})
            FrameShow(Get(button), GrDeviceFillsScreen(nullptr));
        UiDeviceStoreWindowMode();  // here, because a new size or mode of the window rearranges the root frame
    }
    void OnScreenChanged() override { ChooseTextSize(); }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        switch (notify.childId) {
            case kUiRootExit: EvtQuit(); break;
            case kUiRootRestore: LeaveFullScreen(); break;
            case kUiRootMinimize: HostWindowMinimize(GrDeviceGetWindow(nullptr)); break;
        }
    }

    void OnKeyDown(const FrameKeyMsg& key) override {
        switch (key.code) {
            case kCmdScreenshot:
                UiScreenshotBegin(!(key.modifiers & kEvtShift));
                FrameSubscribe(Frame(), kFrAfterDraw);
                break;
            case kCmdEnglish: UiLanguagePreviewEnglish(); break;
            case kHideKey:
                m_isHidden = !m_isHidden;
                UiShowInterfaceAndAgents(!m_isHidden);
                break;
            case kGraphsKey:
                if (!m_graphs) m_graphs.emplace();
                GrDeviceSetDebugView(nullptr, !GrDeviceGetDebugView(nullptr));
                break;
        }
    }
    void OnKeyUp(const FrameKeyMsg& key) override {
        if (key.code == kCmdEnglish) UiLanguageEndPreviews();
    }
    void OnAfterDraw() override {
        UiScreenshotFinish();
        FrameUnsubscribe(Frame(), kFrAfterDraw);
    }

    void OnUpdate(const FrUpdate& update) override {
        const UiState state = UiGetState();
        if (state == UiState::kGame || state == UiState::kLeaving) return;  // the game view calls UiPumpServices itself
        UiPumpServices(update.stepTime);
    }

    std::optional<NetworkGraphs> m_graphs;
    bool m_isHidden = ParamGetFlag(kParamNoUi);  // whether the interface is hidden
};

}  // namespace

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Root>(msg, data, result); }
