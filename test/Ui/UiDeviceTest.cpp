#include <gtest/gtest.h>

#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Settings/Param.h"
#include "Ui/Options/UiDevice.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Settings/Preferences.h"

namespace {

TEST(UiDevice, DrawsWithTheVersionOfDirect3DThatIsAskedFor) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    LoadPreferences();
    GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    for (uint32_t isOld : {1, 0}) {
        ParamSetFlag(kParamDx8, isOld);
        HGrDevice device = UiDeviceCreate(false);
        ASSERT_TRUE(device);
        EXPECT_EQ(GrDeviceGetBackEnd(device), isOld ? GrBackEndKind::kDx8 : GrBackEndKind::kDx9);
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceEndFrame(device);
        HandleClose(device);
    }
}

GrDdiResult OnWideScreen(GrDeviceId, std::span<const uint8_t> commands) {
    static constexpr GrDisplayMode kModes[] = {{{1920, 1080}, 24, 60}, {{1280, 960}, 24, 60}, {{1280, 960}, 24, 75}};
    const auto& command = *reinterpret_cast<const GrCommand*>(commands.data());
    if (command.op != GrOp::kEnumMode) return GrDdiResult::kOk;
    const auto& asked = GrAs<GrCmdEnumMode>(command);
    if (asked.index >= std::size(kModes)) return GrDdiResult::kBadIndex;
    *asked.mode = kModes[asked.index];
    return GrDdiResult::kOk;
}

using UiFullScreen = ControlTest;

TEST_F(UiFullScreen, HasTheSizeThatThePlayerChose) {
    LoadPreferences();
    for (GrBackEndKind kind : {GrBackEndKind::kDx8, GrBackEndKind::kDx9}) GrBackEndRegister(kind, OnWideScreen);
    HGrDevice device = UiDeviceCreate(false);
    EXPECT_EQ(GrDeviceGetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kWidth), 0u)
        << "the screen's own width";
    HandleClose(device);

    struct Screen {
        uint32_t width, height, rate;
        bool operator==(const Screen&) const = default;
    };
    constexpr struct {
        Screen chosen;
        bool isSafeMode;
        Screen expected;
    } kCases[] = {{{1920, 1080, 60}, false, {1920, 1080, 60}},
                  {{1280, 960, 75}, false, {1280, 960, 75}},
                  {{1280, 960, 50}, false, {1280, 960, 0}},
                  {{1920, 1200, 60}, false, {800, 600, 0}},
                  {{1280, 960, 75}, true, {800, 600, 0}}};
    for (const auto& [chosen, isSafeMode, expected] : kCases) {
        PrefSetValue(kPrefScreenSizeX, chosen.width);
        PrefSetValue(kPrefScreenSizeY, chosen.height);
        PrefSetValue(kPrefRefresh, chosen.rate);
        device = UiDeviceCreate(isSafeMode);
        auto get = [&](GrDevSetting setting) {
            return GrDeviceGetModeSetting(device, GrDevMode::kFullScreen, setting);
        };
        EXPECT_EQ((Screen{get(GrDevSetting::kWidth), get(GrDevSetting::kHeight), get(GrDevSetting::kRefreshRate)}),
                  expected)
            << chosen.width << " x " << chosen.height;
        GrDeviceSetCurrent(device);
        GrDeviceSetMode(device, GrDevMode::kFullScreen);
        UiDeviceStoreWindowMode();
        EXPECT_EQ(PrefGetValue(kPrefScreenSizeX), chosen.width) << "the choice is lost on another screen";
        UiDeviceBeginTrial();
        GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kRefreshRate, 85);
        UiDeviceEndTrialAndStore();
        EXPECT_EQ(PrefGetValue(kPrefScreenSizeX), expected.width) << "the rate was chosen for this size";
        HandleClose(device);
    }

    // Choosing the default size counts as a choice, too.
    device = UiDeviceCreate(false);
    auto set = [&](GrDevSetting setting, uint32_t value) {
        GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, setting, value);
    };
    GrDeviceSetCurrent(device);
    UiDeviceBeginTrial();
    set(GrDevSetting::kWidth, 1024);
    set(GrDevSetting::kHeight, 768);
    set(GrDevSetting::kRefreshRate, 0);
    UiDeviceEndTrialAndStore();
    HandleClose(device);
    device = UiDeviceCreate(false);
    EXPECT_EQ(GrDeviceGetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kWidth), 800u) << "no list has it";
    HandleClose(device);
}

}  // namespace
