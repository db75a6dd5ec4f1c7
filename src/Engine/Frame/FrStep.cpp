// Starts and ends the frame system, and updates and draws all frames in each step.
#include <algorithm>
#include <memory>

#include "Base/rtl/Log.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrImage.h"
#include "Platform/Path.h"

namespace {

HFrame s_root = 0;         // 0: the frame system isn't running
float s_smoothedTime = 0;  // the smoothed step time; after many very short steps, it can be 0 or less
float s_stepTime = 0;
bool s_canDraw = false;     // false: the window is minimized
float s_undrawnTime = 0;    // the time that has passed while the window was minimized
bool s_needsClear = false;  // the window's size has changed since the last picture

// Smooths the frame times. The differences are made up for in later frames, so that the sum stays right. A pause isn't
// smoothed, and doesn't affect the average.
struct Smoother {
    float average = 0.03f;
    float debt = 0;  // how far the smoothed times are behind the real ones

    float Step(float raw) {
        constexpr float kPauseSeconds = 0.25f, kWeight = 0.125f;
        if (raw >= kPauseSeconds) return raw + std::exchange(debt, 0.0f);
        average += (raw - average) * kWeight;
        const float smooth = average + debt * kWeight;
        debt += raw - smooth;
        return smooth;
    }
};
Smoother s_smoother;

// Saves every picture of a replay as a file, if there is a folder "Capture".
class Capture {
public:
    static bool IsWanted() {
        Array<PathFound> found;
        PathFindFiles(found, u"Capture", kPathFolders);
        return !found.IsEmpty();
    }
    explicit Capture(HGrDevice device) {
        GrDeviceSetModeSetting(device, GrDevMode::kOwnSize, GrDevSetting::kWidth, kSize.width);
        GrDeviceSetModeSetting(device, GrDevMode::kOwnSize, GrDevSetting::kHeight, kSize.height);
        GrDeviceSetMode(device, GrDevMode::kOwnSize);
    }
    void Save() {
        GrDeviceReadBackBuffer(nullptr, m_screen.format, kSize, m_screen.levels[0]);
        GrImageBlt(m_picture, m_screen);
        char16_t name[32];
        StrPrintfW(name, std::size(name), u"Capture/%08u.bmp", m_count++);
        if (!GrImageSaveFile(name, m_picture)) LogPrintfW(kLogProblem, u"Frame: %s can't be written", name);
    }

private:
    static constexpr ImgSize kSize = {640, 480};
    ImgPicture m_screen{kImgArgb8888, kSize, 1};
    ImgPicture m_picture{kImgRgb888, kSize, 1};
    uint32_t m_count = 0;
};
std::unique_ptr<Capture> s_replayCapture;

void OnElapsed(const EvtInfo&, const void* data) {
    s_stepTime = float(static_cast<const EvtNumber*>(data)->value) * 0.001f;
    s_smoothedTime = s_smoother.Step(s_stepTime);
    if (s_smoothedTime <= 0) return;
    IFrameRecycleHandles();
    const FrUpdate update = {s_smoothedTime, s_stepTime};
    FrameBroadcastCode(kFrTick, &update);
}

void Draw(float seconds) {
    IRectLayoutRun();
    IFrameMouseRefresh();
    GrDeviceApplySettings(nullptr);  // before kFrPreDraw, so that frames find them applied
    FrameBroadcastCode(kFrPreDraw, &seconds);
    IFrameContentRepaintAndAnimate(seconds);
    IFrameFadeTick(s_smoothedTime);  // not `seconds`, because fades go on while the window is minimized
    IFrameCursorApply();
    if (std::exchange(s_needsClear, false)) GrDeviceClear(nullptr, kGrClearColor | kGrClearDepth, 0);
    IFrameCacheDraw(seconds);
    if (s_replayCapture) s_replayCapture->Save();
    GrDeviceFlush(nullptr);  // draws what is pending, so that frames may change again
    FrameBroadcastCode(kFrAfterDraw);
    GrDeviceEndFrame(nullptr);
}

void OnFrame(const EvtInfo& info, const void*) {
    constexpr float kLongestSeconds = 60;
    EdCheck(info.origin != 0);
    if (s_smoothedTime <= 0) return;
    const FrUpdate update = {s_smoothedTime, s_stepTime, info.origin};
    FrameBroadcastCode(kFrUpdate, &update);
    IFrameTimerTick(s_stepTime);
    if (!s_canDraw) {
        s_undrawnTime += s_smoothedTime;
        IFrameFadeTick(s_smoothedTime);  // otherwise, frames that fade out would pile up
        return;
    }
    // The first picture after the window was minimized leaves out the time of its own step.
    const float undrawn = std::exchange(s_undrawnTime, 0.0f);
    Draw(std::min(undrawn ? undrawn : s_smoothedTime, kLongestSeconds));
}

void OnWindowSize(const EvtInfo&, const void* data) {
    const auto& size = *static_cast<const EvtWindowSize*>(data);
    const bool couldDraw = std::exchange(s_canDraw, size.width && size.height);
    if (couldDraw && !s_canDraw) s_undrawnTime = 0;  // drops an earlier pause, if nothing was drawn after it
    if (!s_canDraw) return;
    IFrameSetScreenSize(size.width, size.height);
    IRectResetAll();
    s_needsClear = true;
}

// Hides the cursor while the player holds a mouse button to look around.
void OnCapture(const EvtInfo&, const void* data) { FrameCursorShow(static_cast<const EvtNumber*>(data)->value != 0); }

void OnMessage(const EvtInfo&, const void* data) {
    const auto& message = *static_cast<const EvtMessage*>(data);
    const FrPosted posted = {message.id, message.tag, message.size, message.Data()};
    FrameBroadcastCode(kFrPosted, &posted);
}

constexpr FrEventHandler kHandlers[] = {
    {EvtType::kElapsed, OnElapsed}, {EvtType::kFrame, OnFrame},           {EvtType::kCapture, OnCapture},
    {EvtType::kMessage, OnMessage}, {EvtType::kWindowSize, OnWindowSize},
};

template <class Do>
void ForEachHandler(Do does) {
    const std::span<const FrEventHandler> lists[] = {kHandlers, IFrameKeyGetHandlers(), IFrameMouseGetHandlers()};
    for (const auto& handlers : lists)
        for (const FrEventHandler& h : handlers) does(h.type, h.handler);
}

}  // namespace

void FrameInitialize(HGrDevice device) {
    constexpr uint32_t kUsualWidth = 1024, kUsualHeight = 768;
    EdCheck(!s_root && device);
    s_smoother = {};
    if (EvtIsPlayback()) {
        FrameCursorShow(false);
        if (Capture::IsWanted()) s_replayCapture = std::make_unique<Capture>(device);
    }
    EvtGrAttach(device);
    if (!GrDeviceApplySettings(device)) EdAssert("Failed to validate Gr device");
    ForEachHandler([](EvtType type, EvtHandler handler) { EvtHandlerAdd(type, handler); });

    const EvtWindowSize window = EvtOsGetWindowSize();
    s_canDraw = window.width && window.height;
    if (s_canDraw)
        IFrameSetScreenSize(window.width, window.height);
    else
        IFrameSetScreenSize(kUsualWidth, kUsualHeight);
    s_root = IFrameCreateRoot();
}

void FrameShutdown() {
    if (!s_root) return;
    ForEachHandler(EvtHandlerRemove);
    FrameDestroy(std::exchange(s_root, 0));
    s_replayCapture.reset();
    FrameModelCacheClear();
    IFrameCursorFreePictures();
    FrFontShutdown();
}
