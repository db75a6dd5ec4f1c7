#include "Ui/Options/UiDevice.h"

#include <algorithm>
#include <optional>

#include "Engine/Graphics/GrDevice.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Ui/Options/UiQuality.h"

namespace {

struct FullScreen {
    ImgSize size;          // 0 x 0: the screen's own
    uint32_t refreshRate;  // 0: the screen's own
    bool operator==(const FullScreen&) const = default;
};
constexpr FullScreen kNotChosen = {{1024, 768}, 0};  // the default in the preferences
// If the player really chooses the values of kNotChosen, this is saved instead of the refresh rate 0. No screen has
// this rate, so the screen uses its own.
constexpr uint32_t kOwnRate = 1;

GrBackEndKind WantedBackEnd() { return ParamGetFlag(kParamDx8) ? GrBackEndKind::kDx8 : GrBackEndKind::kChoose; }

// Returns the mode that the player chose, or the screen's own. If the screen lacks the chosen size, returns a safe
// mode.
FullScreen ChooseResolution(bool isSafeMode) {
    constexpr FullScreen kSafe = {{800, 600}, 0};
    if (isSafeMode) return kSafe;
    const FullScreen chosen = {{PrefGetValue(kPrefScreenSizeX), PrefGetValue(kPrefScreenSizeY)},
                               PrefGetValue(kPrefRefresh)};
    if (chosen == kNotChosen) return {};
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

void ApplyPreferences(HGrDevice device, bool isSafeMode) {
    using enum GrDevSetting;
    struct Setting {
        GrDevSetting setting;
        uint32_t value;
    };
    const Setting windowed[] = {{kWidth, PrefGetValue(kPrefWindowSizeX)},
                                {kHeight, PrefGetValue(kPrefWindowSizeY)},
                                {kBorderless, PrefGetFlag(kPrefWindowedFullscreen)}};
    const Setting both[] = {{kLeft, PrefGetValue(kPrefWindowPosX)},  // full screen uses the monitor at this position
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
    for (GrDevMode mode : {GrDevMode::kWindowed, GrDevMode::kFullScreen}) set(mode, both);
    set(GrDevMode::kWindowed, windowed);
    GrDeviceSetMode(device, GrDevMode::kWindowed);  // so that the device lists the modes of the right monitor
    const FullScreen chosen = ChooseResolution(isSafeMode);
    const Setting full[] = {
        {kWidth, chosen.size.width}, {kHeight, chosen.size.height}, {kRefreshRate, chosen.refreshRate}};
    set(GrDevMode::kFullScreen, full);
}

bool Open(HGrDevice device, GrDevMode mode) {
    GrDeviceSetMode(device, mode);
    return GrDeviceApplySettings(device);
}

// Tries smaller and smaller screens until one works.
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
    for (const auto& screen : kTries) {
        set(GrDevSetting::kWidth, screen.size.width);
        set(GrDevSetting::kHeight, screen.size.height);
        set(GrDevSetting::kColorDepth, screen.depth);
        if (Open(device, GrDevMode::kFullScreen)) return true;
    }
    return false;
}

FullScreen GetResolution() {
    auto get = [](GrDevSetting setting) { return GrDeviceGetModeSetting(nullptr, GrDevMode::kFullScreen, setting); };
    return {{get(GrDevSetting::kWidth), get(GrDevSetting::kHeight)}, get(GrDevSetting::kRefreshRate)};
}

std::optional<FullScreen> s_beforeTrial;  // empty: nothing is on trial

}  // namespace

HGrDevice UiDeviceCreate(bool isSafeMode) {
    HGrDevice device = GrDeviceCreate(WantedBackEnd(), 0, nullptr);
    if (!device) return nullptr;
    ApplyPreferences(device, isSafeMode);
    GrDeviceSetTitle(device, u"Quellmark");
    const bool wantsWindow = !ParamGetFlag(kParamMce) && (PrefGetFlag(kPrefWindowed) || ParamGetFlag(kParamWindowed));
    const bool isOpen = (!wantsWindow && Open(device, GrDevMode::kFullScreen)) || Open(device, GrDevMode::kWindowed) ||
                        OpenSmaller(device);
    if (isOpen) return device;
    HandleClose(device);
    return nullptr;
}

void UiDeviceStoreWindowMode() {
    using enum GrDevSetting;
    if (s_beforeTrial) return;
    const bool isWindowed = GrDeviceGetMode(nullptr) == GrDevMode::kWindowed;
    const bool isBorderless = GrDeviceGetModeSetting(nullptr, GrDevMode::kWindowed, kBorderless);
    PrefSetFlag(kPrefWindowed, isWindowed);
    PrefSetFlag(kPrefWindowedFullscreen, isBorderless);
    if (!isWindowed || isBorderless) return;  // doesn't save the size of the screen as the size of the window
    PrefSetValue(kPrefWindowSizeX, GrDeviceGetSetting(nullptr, kWidth));
    PrefSetValue(kPrefWindowSizeY, GrDeviceGetSetting(nullptr, kHeight));
}

void UiDeviceBeginTrial() {
    if (!s_beforeTrial) s_beforeTrial = GetResolution();
}
// Stores the full-screen mode only if it differs from the former one, which may just be a substitute for a choice that
// the screen doesn't have.
void UiDeviceEndTrialAndStore() {
    if (!s_beforeTrial) return;
    const FullScreen now = GetResolution();
    const bool hasChanged = now != s_beforeTrial;
    s_beforeTrial.reset();
    UiDeviceStoreWindowMode();
    if (!hasChanged) return;
    PrefSetValue(kPrefScreenSizeX, now.size.width);
    PrefSetValue(kPrefScreenSizeY, now.size.height);
    PrefSetValue(kPrefRefresh, now == kNotChosen ? kOwnRate : now.refreshRate);
}
bool UiDeviceIsOnTrial() { return s_beforeTrial.has_value(); }

void UiDeviceResetSettingsOnTrial() {
    using enum GrDevSetting;
    if (!s_beforeTrial) return;
    UiDeviceChangeForMode(GrDevMode::kFullScreen, {{kWidth, s_beforeTrial->size.width},
                                                   {kHeight, s_beforeTrial->size.height},
                                                   {kRefreshRate, s_beforeTrial->refreshRate}});
}
