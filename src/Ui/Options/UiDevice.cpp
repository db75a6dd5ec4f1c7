#include "Ui/Options/UiDevice.h"

#include <algorithm>

#include "Engine/Graphics/GrDevice.h"
#include "Host/HostWindow.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"

namespace {

struct FullScreen {
    ImgSize size;
    uint32_t refreshRate;  // 0: the screen's own
    bool operator==(const FullScreen&) const = default;
};
constexpr FullScreen kNotChosen = {{1024, 768}, 0};  // the preferences start with it
constexpr uint32_t kOwnRate = 1;  // is saved where the player chose just that: no screen has it, so each keeps its own

GrBackEndKind WantedBackEnd() { return ParamGetFlag(kParamDx8) ? GrBackEndKind::kDx8 : GrBackEndKind::kChoose; }

// All pixels of the screen, or a whole part of them where they are too fine for the interface's letters.
ImgSize FitScreen() {
    constexpr int32_t kMostLines = 1600;
    const HostScreenMode screen = HostScreenGetMode(nullptr);
    const int32_t parts = 1 + screen.height / (kMostLines + 1);
    return {uint32_t(screen.width / parts), uint32_t(screen.height / parts)};
}

// What the player chose, if the screen has it.
FullScreen ChooseFullScreen(bool isSafeMode) {
    constexpr FullScreen kSafe = {{800, 600}, 0};
    if (isSafeMode) return kSafe;
    const FullScreen chosen = {{PrefGetValue(kPrefScreenSizeX), PrefGetValue(kPrefScreenSizeY)},
                               PrefGetValue(kPrefRefresh)};
    if (chosen == kNotChosen) return {FitScreen(), 0};
    bool hasSize = false, hasRate = false;
    GrDisplayMode mode;
    for (uint32_t i = 0; GrDeviceEnumMode(WantedBackEnd(), 0, i, mode); ++i) {
        if (mode.size != chosen.size) continue;
        hasSize = true;
        hasRate |= mode.refreshRate == chosen.refreshRate;
    }
    if (!hasSize) return kSafe;
    return {chosen.size, hasRate ? chosen.refreshRate : 0};
}

void ApplyPreferences(HGrDevice device, const FullScreen& fullScreen) {
    using enum GrDevSetting;
    struct Setting {
        GrDevSetting setting;
        uint32_t value;
    };
    const Setting windowed[] = {{kWidth, PrefGetValue(kPrefWindowSizeX)},
                                {kHeight, PrefGetValue(kPrefWindowSizeY)},
                                {kBorderless, PrefGetFlag(kPrefWindowedFullscreen)}};
    const Setting full[] = {
        {kWidth, fullScreen.size.width}, {kHeight, fullScreen.size.height}, {kRefreshRate, fullScreen.refreshRate}};
    const Setting both[] = {{kLeft, PrefGetValue(kPrefWindowPosX)},  // a full screen is the one on which this lies
                            {kTop, PrefGetValue(kPrefWindowPosY)},
                            {kGamma, PrefGetValue(kPrefFullscreenGamma)},
                            {kVerticalSync, PrefGetFlag(kPrefVerticalSync)},
                            {kAntiAliasing, uint32_t(PrefGetEnum(kPrefMultiSample))},
                            {kShaderLevel, uint32_t(PrefGetEnum(kPrefShaderQuality))},
                            {kAnisotropy, PrefGetValue(kPrefTexFilterMode)},
                            {kSkippedMipLevels, PrefGetValue(kPrefTextureLod)}};
    auto set = [&](GrDevMode mode, std::span<const Setting> settings) {
        for (auto [setting, value] : settings) GrDeviceSetModeSetting(device, mode, setting, value);
    };
    set(GrDevMode::kWindowed, windowed);
    set(GrDevMode::kFullScreen, full);
    for (GrDevMode mode : {GrDevMode::kWindowed, GrDevMode::kFullScreen}) set(mode, both);
}

bool Open(HGrDevice device, GrDevMode mode) {
    GrDeviceSetMode(device, mode);
    return GrDeviceApplySettings(device);
}

// Less and less, until the screen takes it.
bool OpenSmaller(HGrDevice device) {
    constexpr struct {
        ImgSize size;
        uint32_t depth;
    } kTries[] = {{{1024, 768}, 32}, {{1024, 768}, 16}, {{800, 600}, 32}, {{800, 600}, 16}, {{640, 480}, 16}};
    auto set = [&](GrDevSetting setting, uint32_t value) {
        GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, setting, value);
    };
    set(GrDevSetting::kAntiAliasing, 0);
    set(GrDevSetting::kRefreshRate, 0);
    return std::ranges::any_of(kTries, [&](const auto& t) {
        set(GrDevSetting::kWidth, t.size.width);
        set(GrDevSetting::kHeight, t.size.height);
        set(GrDevSetting::kColorDepth, t.depth);
        return Open(device, GrDevMode::kFullScreen);
    });
}

bool s_isOnTrial;
// The full screen of the start, until there is another. Where the player's choice isn't to be had, this stands in for
// it, and the choice stays.
FullScreen s_standIn;

}  // namespace

HGrDevice UiDeviceCreate(bool isSafeMode) {
    HGrDevice device = GrDeviceCreate(WantedBackEnd(), 0, nullptr);
    if (!device) return nullptr;
    const FullScreen fullScreen = ChooseFullScreen(isSafeMode);
    s_standIn = fullScreen;
    ApplyPreferences(device, fullScreen);
    GrDeviceSetTitle(device, u"Quellmark");
    const bool wantsWindow = !ParamGetFlag(kParamMce) && (PrefGetFlag(kPrefWindowed) || ParamGetFlag(kParamWindowed));
    if ((!wantsWindow && Open(device, GrDevMode::kFullScreen)) || Open(device, GrDevMode::kWindowed) ||
        OpenSmaller(device))
        return device;
    HandleClose(device);
    return nullptr;
}

void UiDeviceSaveScreen() {
    using enum GrDevSetting;
    if (s_isOnTrial) return;
    const bool isWindowed = GrDeviceGetMode(nullptr) == GrDevMode::kWindowed;
    const bool isBorderless = GrDeviceGetModeSetting(nullptr, GrDevMode::kWindowed, kBorderless);
    PrefSetFlag(kPrefWindowed, isWindowed);
    PrefSetFlag(kPrefWindowedFullscreen, isBorderless);
    if (isWindowed && isBorderless) return;  // the size is the screen's, and the window gets its own back
    const ImgSize size = {GrDeviceGetSetting(nullptr, kWidth), GrDeviceGetSetting(nullptr, kHeight)};
    if (!isWindowed) {
        const FullScreen fullScreen = {size, GrDeviceGetSetting(nullptr, kRefreshRate)};
        if (fullScreen == s_standIn) return;
        s_standIn = {};
        PrefSetValue(kPrefRefresh, fullScreen == kNotChosen ? kOwnRate : fullScreen.refreshRate);
    }
    PrefSetValue(isWindowed ? kPrefWindowSizeX : kPrefScreenSizeX, size.width);
    PrefSetValue(isWindowed ? kPrefWindowSizeY : kPrefScreenSizeY, size.height);
}

void UiDeviceSetOnTrial(bool isOnTrial) {
    if (std::exchange(s_isOnTrial, isOnTrial) && !isOnTrial) UiDeviceSaveScreen();
}
bool UiDeviceIsOnTrial() { return s_isOnTrial; }
