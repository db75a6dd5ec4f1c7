// The loading screen: LdFrameProc of UiScreens.h.
#include <bit>
#include <cmath>

#include "Base/rtl/Time.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTextureFile.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/Model.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Game/GmView.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiCamera.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/UiScreens.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "View/Stage/AvManager.h"

namespace {

enum Child : int32_t { kShade, kServer, kBar, kName, kStatus, kFilesLeft, kPicture, kBand = 8 };
constexpr TextId kTextConnecting = 680, kTextKilobytes = 681, kTextMegabytes = 682, kTextUnpacking = 683,
                 kTextLoading = 684, kTextFailed = 685, kTextFilesLeft = 686;
constexpr uint32_t kPictureStage = kFrStageFades | kFrStageClamps;

// Picture files, by the map's region.
constexpr uint32_t kArt[] = {134761, 134767, 134771, 134773, 134769, 134763, 134775, 134765, 164522,
                             164516, 164520, 164518, 205497, 205495, 205491, 205493, 205499, 283969,
                             283975, 283971, 283973, 293929, 337363, 337357, 337361, 337359, 369352};

uint32_t ArtOf(uint32_t region) { return kArt[region < std::size(kArt) ? region : 0]; }

void ShowArt(HFrame picture, uint32_t file) {
    constexpr Vec2 kTexel = {1.0f / 1024, 1.0f / 512};  // the file has only 512 rows
    const Owned material = UiLoadMaterial(file, kGrTextureHasFullDetail, kPictureStage);
    // The picture ends in the middle of the outermost texels.
    CtlImgSetImage(picture, {material, {1024, 768}, {1 - kTexel.x, 1 - kTexel.y}, {kTexel.x / 2, kTexel.y / 2}});
}

// Draws the current map as its preview camera sees it, without any agents.
ImgPicture DrawMapPreview(ImgSize size) {
    constexpr float kHalfAngle = 0.65449846f, kFarPlane = 48000;  // 75 degrees are visible from corner to corner
    const float shape = float(size.width) / float(size.height);
    const float up = std::tan(kHalfAngle) * kFarPlane / std::hypot(shape, 1.0f);
    const MapCamera camera = MapGetPreviewCamera();
    const UiViewScope scope;
    GrTransFrustum(kGrStackProjection, {-shape * up, -up, shape * up, up}, kFarPlane);
    GrTransLookAt(kGrStackView, camera.eye, camera.target, kModelUp);
    AvHideAgents();
    MapRenderView(camera.eye, camera.target, kModelUp, nullptr);
    GrDeviceFlush(nullptr);
    AvShowAgents();
    ImgPicture picture(kImgXrgb8888, size, 1);
    GrDeviceReadBackBuffer(nullptr, kImgXrgb8888, size, picture.levels[0]);
    return picture;
}

bool ShowMapPreview(HFrame picture) {
    constexpr uint32_t kLargest = 1024;
    const ImgSize screen = {GrDeviceGetSetting(nullptr, GrDevSetting::kWidth),
                            GrDeviceGetSetting(nullptr, GrDevSetting::kHeight)};
    if (!GrDeviceHasCaps(kGrCapsRenderTargets) || !screen.width || !screen.height) return false;
    // The sides of the texture are powers of two. CtlImg stretches it to the screen's proportions again.
    ImgPicture scaled(
        kImgXrgb8888,
        {std::min(std::bit_ceil(screen.width), kLargest), std::min(std::bit_ceil(screen.height), kLargest)}, 1);
    GrImageScale(scaled, DrawMapPreview(screen));
    const Owned texture(GrTextureCreate(std::move(scaled), kGrTextureHasFullDetail | kGrTextureHasOneLevel));
    CtlImgSetImage(picture, {UiMakeMaterial(texture, kPictureStage), {float(screen.width), float(screen.height)}});
    return true;
}

// The ornament along the top.
class Band : public UiWindow {
    void OnCreate(UserWord) override { FrameIgnoreMouse(Frame()); }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiArtBandModel(Frame(), {paint.width, paint.height}, kFrLayerFace);
    }
};

CodedString StatusText(const DnFigures& figures) {
    switch (figures.phase) {
        case DnPhase::kConnecting: return TextEncodeId(kTextConnecting);
        case DnPhase::kUnpacking: return TextEncodeId(kTextUnpacking);
        case DnPhase::kLoading: return TextEncodeId(kTextLoading);
        case DnPhase::kFailed: return TextEncodeId(kTextFailed);
        case DnPhase::kDownloading: break;
    }
    const uint64_t kb = figures.bytes / 1024, rate = (figures.bytesPerSecond + 512) / 1024;
    // A kilobyte has 1024 bytes, but a megabyte 1000 kilobytes.
    return kb < 1000 ? TextEncodeFormat(kTextKilobytes, {{kNum1, kb}, {kNum2, rate}})
                     : TextEncodeFormat(kTextMegabytes, {{kNum1, kb / 1000}, {kNum2, kb / 100 % 10}, {kNum3, rate}});
}

// How many pictures of the new map are drawn behind the loading screen. The first pictures are slow, because shaders
// and much else are only made when they are needed, and would hold up a player who is already walking.
constexpr uint32_t kHiddenMapDraws = 4;

class Loading : public UiWindow {
    void OnCreate(UserWord param) override {
        constexpr uint32_t kFramesPerSecond = 25;  // so few that the downloads get most of the computer's time
        const auto& connecting = *reinterpret_cast<const MsConnecting*>(param);
        FrameIgnoreMouse(Frame());
        FrameSuspendTooltips(true);
        // The limit is the same in both modes.
        m_frameRate = GrDeviceGetModeSetting(nullptr, GrDevMode::kWindowed, GrDevSetting::kFrameRateLimit);
        LimitFrameRate(kFramesPerSecond);
        FrameSetCached(Frame(), false);  // stays visible when the interface is hidden
        AddPicture(connecting);
        AddParts(ConstMissionGet(connecting.map).name);
        FrameSetForm(Frame(), u"Loading");
        for (FrameCode code : {kFrTick, kFrUpdate}) FrameSubscribe(Frame(), code);
        DnCancelAll();
        ShowAwaitedArt();
        if (m_awaitedArt) DnRequestFiles({&m_awaitedArt, 1}, kDnFetchFirst);
        DnRestartBackground();
        // The progress waits for the request for the map's files, unless the client reconnects to a game.
        DnTrackBegin(kDnTrackPlayerWaits | (connecting.isNewJourney ? uint32_t(kDnTrackBarStopped) : 0));
    }
    void OnDestroy() override {
        EndLoading();
        FrameSuspendTooltips(false);
        GmViewSetWindowsAlpha(1);
    }

    bool OnMessage(uint32_t code, void*, void*) override {
        if (code != LdFrameFinish) return false;
        EndLoading();
        return true;
    }

    // Restores the usual frame rate, and stops measuring the downloads.
    void EndLoading() {
        if (std::exchange(m_hasLoaded, true)) return;
        LimitFrameRate(m_frameRate);
        DnTrackEnd();
    }

    void FadeOut() {
        constexpr float kFadeSeconds = 3;
        FrameUnsubscribe(Frame(), kFrTick);
        FrameContentClear(Frame());
        FrameFadeOutAndDestroy(Frame(), kFadeSeconds);
    }
    static void LimitFrameRate(uint32_t limit) {
        for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kWindowed})
            GrDeviceSetModeSetting(nullptr, mode, GrDevSetting::kFrameRateLimit, limit);
    }

    // Paints a background until the picture has loaded. FadeOut removes it, because it would hide the map that appears
    // behind the picture.
    void OnPaint(const FrPaint& paint) override {
        if (m_picturesToHide && paint.Wants(kFrLayerFace))
            CtlAddSolid(Frame(), paint.Client(), 0xFF080B13, kFrLayerFace);
    }

    void AddPicture(const MsConnecting& connecting) {
        constexpr uint32_t kMapWithoutPreview = 855;
        const HFrame picture = FrameCreate(Frame(), kCtlImgCovers | kFrFillsParent, kPicture, CtlImgProc);
        FrameSetSortKey(picture, -1);
        FrameSetCached(picture, false);
        const bool hasPreview = connecting.isSameMap && connecting.map != kMapWithoutPreview && ShowMapPreview(picture);
        if (!hasPreview) m_awaitedArt = ArtOf(ConstMissionGet(connecting.map).region);
    }
    // Shows the loading picture if its file has arrived. It may be missing when the first map is loaded.
    void ShowAwaitedArt() {
        if (m_awaitedArt && FileExists(m_awaitedArt)) ShowArt(Get(kPicture), std::exchange(m_awaitedArt, 0));
    }

    void AddParts(TextId name) const {
        constexpr uint32_t kShadeFile = 205453;
        const Owned shade = UiLoadMaterial(kShadeFile, kGrTextureHasFullDetail | kGrTextureHasOneLevel, kPictureStage);
        const CtlImgPicture picture = {shade, {8, 32}};
        FrameCreate(Frame(), kFrArrangedByParent, kShade, CtlImgProc, UserWord(&picture));
        FrameCreate(Frame(), kFrFillsParent, kBand, UiWindowProc<Band>);
        FrameCreate(Frame(), kCtlProgressShowsPercent | kFrArrangedByParent, kBar, UiCtlProgressBarProc);
        UiProgressBarSetStyle(Get(kBar), UiBarStyle::kUsual);

        FrameCreate(Frame(), kFrHidden, kServer, CtlTextProc, 0, u"ServerIp");
        FrameSetFont(Get(kServer), kStyleDetail);
        CtlTextSetColor(Get(kServer), 0xFF7F7F7F);
        FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsMiddle, kName, CtlTextProc, UserWord(TextEncodeId(name)),
                    u"Mission");
        FrameSetFont(Get(kName), kStyleLabel);
        CtlTextSetColor(Get(kName), kUiCaption);
        FrameCreate(Frame(), kCtlTextIsOneLine | kFrArrangedByParent, kStatus, CtlTextProc,
                    UserWord(TextEncodeId(kTextConnecting)));
        FrameCreate(Frame(), kCtlTextIsRight | kFrArrangedByParent, kFilesLeft, CtlTextProc);
        for (Child text : {kStatus, kFilesLeft}) CtlTextSetGlyphFlags(Get(text), kGrTextOutline);
        for (Child child : {kServer, kBar, kName, kStatus, kFilesLeft}) FrameSetSortKey(Get(child), 1);
    }

    // The fractions of the height are 100 and 16 pixels on a screen that is 768 pixels high.
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kGap = 4;
        FrameSetRect(Get(kShade), {}, {arrange.width, arrange.height * 25 / 192});
        const Vec2 bar = {arrange.width * 0.8f, FrameMeasure(Get(kBar), {arrange.width * 0.8f, 0}).y};
        const Vec2 corner = {(arrange.width - bar.x) / 2, arrange.height / 48};
        FrameSetRect(Get(kBar), corner, bar);
        const Vec2 status = FrameMeasure(Get(kStatus), arrange.ClientSize()),
                   left = FrameMeasure(Get(kFilesLeft), arrange.ClientSize());
        const float y = corner.y + bar.y + kGap;
        FrameSetRect(Get(kStatus), {corner.x, y}, status);
        FrameSetRect(Get(kFilesLeft), {corner.x + bar.x - left.x, y}, left);
        FrameShow(Get(kFilesLeft), status.x + left.x <= bar.x);
    }

    void OnTick(const FrUpdate&) override {
        constexpr uint32_t kMsBetweenUpdates = 200;
        if (m_hasLoaded) {
            GrTextureFile::WaitBrieflyForAll();  // models without their textures wouldn't be drawn
            if (--m_picturesToHide == 0) FadeOut();
            return;
        }
        if (const std::u16string server = DnStatGameServerAddress(); !FrameIsVisible(Get(kServer)) && !server.empty()) {
            CtlTextSetText(Get(kServer), TextEncodePlain(server.c_str()));
            FrameShow(Get(kServer), true);
        }
        ShowAwaitedArt();
        const DnFigures figures = DnPollProgress();
        // DnPollProgress runs the callbacks of finished downloads, which may end this screen.
        if (!IsAlive() || m_hasLoaded) return;
        if (figures.hash == m_shownHash || TimeGetMs() - m_shownAt < kMsBetweenUpdates) return;
        m_shownHash = figures.hash;
        m_shownAt = TimeGetMs();
        CtlProgressSetPercent(Get(kBar), figures.percent);
        CtlTextSetText(Get(kStatus), StatusText(figures));
        CtlTextSetText(Get(kFilesLeft), figures.filesLeft < 0
                                            ? TextEncodeId(kTextEmpty)
                                            : TextEncodeFormat(kTextFilesLeft, {{kNum1, figures.filesLeft}}));
        FrameInvalidateLayout(Frame());
    }

    // The game's windows fade in while the loading screen fades out.
    void OnUpdate(const FrUpdate&) override { GmViewSetWindowsAlpha(1 - FrameGetAlpha(Frame())); }

    uint32_t m_awaitedArt = 0;  // the picture's file, while it is missing
    uint32_t m_frameRate = 0;   // the limit to restore after loading
    uint32_t m_shownHash = 0;   // the `hash` of the figures that are shown
    uint32_t m_shownAt = 0;     // the time of their last update, by TimeGetMs
    bool m_hasLoaded = false;
    // How many pictures of the map are still to be drawn behind the loading screen.
    uint32_t m_picturesToHide = kHiddenMapDraws;
};

}  // namespace

void LdFrameShowArt(HFrame picture, uint32_t map) {
    if (map == kMapNone) return;
    const uint32_t file = ArtOf(ConstMissionGet(map).region);
    if (FileExists(file)) ShowArt(picture, file);
}

UserWord LdFrameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Loading>(msg, data, result); }
