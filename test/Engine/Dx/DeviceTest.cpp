#include <chrono>
#include <cmath>

#include "Engine/Event/EvtInput.h"
#include "test/Engine/Dx9/Stage9.h"

namespace {

constexpr uint64_t Version(uint64_t a, uint64_t b, uint64_t c, uint64_t d) { return a << 48 | b << 32 | c << 16 | d; }

TEST(Compat, QuirksFollowTheChipAndItsDriver) {
    const struct {
        uint32_t vendor, chip;
        uint64_t driver;
        uint32_t quirks, strength;
        const char16_t* family;
    } cases[] = {
        {0, 0, Version(10, 0, 0, 0), 0x1, 2, u""},
        {0x10DE, 0x0201, Version(7, 0, 0, 0), 0x1200401, 1, u"nvidia"},
        {0x10DE, 0x0201, Version(6, 13, 10, 4071), 0x1A00401, 1, u"nvidia"},
        {0x10DE, 0x0201, Version(5, 9, 9, 9), 0x1A04401, 1, u"nvidia"},
        {0x1002, 0x0001, Version(7, 0, 0, 0), 0x1, 2, u"ati"},  // an unknown chip
        {0x10DE, 0x0301, Version(4, 14, 10, 5672), 0x1C00209 | 0x4000, 1, u"nvidia"},
        {0x10DE, 0x0301, Version(4, 14, 10, 5673), 0x1C00001 | 0x4000, 1, u"nvidia"},
    };
    for (const auto& c : cases) {
        const DxCompat found = DxCompatFind(c.vendor, c.chip, c.driver);
        EXPECT_EQ(found.quirks, c.quirks) << std::hex << c.chip << " " << c.driver << " " << found.quirks;
        EXPECT_EQ(found.effectRating, c.strength);
        EXPECT_EQ(std::u16string(found.family), c.family);
    }
}

TEST(Adapter, TheHostsAdapterCanDoEverything) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    GrAdapterInfo info;
    ASSERT_TRUE(GrDeviceQueryAdapter(GrBackEndKind::kDx9, 0, info));
    constexpr uint32_t kFlatAngles = 0xE;  // anisotropic filtering, which only graphics cards have
    EXPECT_EQ(info.caps | kFlatAngles, 0x02C3FDFFu);
    EXPECT_NE(info.description[0], 0);
    EXPECT_FALSE(GrDeviceQueryAdapter(GrBackEndKind::kDx9, 1, info));
    GrDisplayMode mode;
    ASSERT_TRUE(GrDeviceEnumMode(GrBackEndKind::kDx9, 0, 0, mode));
    EXPECT_EQ(mode.bitsPerPixel, 24u);
    EXPECT_FALSE(GrDeviceEnumMode(GrBackEndKind::kDx9, 0, 10'000, mode));
    const FakeLibrary none(Dx9GetBackEnd(), []() -> IDirect3D* { return nullptr; });
    EXPECT_FALSE(GrDeviceQueryAdapter(GrBackEndKind::kDx9, 0, info));
    EXPECT_EQ(GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr), nullptr);
}

TEST(Adapter, MemoryBeyondFourGigabytesCountsAsFour) {
    g_fake.adapter.videoMemory = 8192;
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    const FakeLibrary library(Dx9GetBackEnd(), FakeD3D9Create);
    GrAdapterInfo info;
    ASSERT_TRUE(GrDeviceQueryAdapter(GrBackEndKind::kDx9, 0, info));
    EXPECT_EQ(info.videoMemory >> 20, 4095u);
}

TEST_F(Stage, SettingsReachTheDeviceAndTheWindow) {
    GrDeviceClear(device, kGrClearColor, 0xFF102030);
    GrDeviceEndFrame(device);
    ASSERT_TRUE(g_fake.device);
    EXPECT_EQ(g_fake.device->parameters.width, 400u);
    EXPECT_EQ(g_fake.Count("Clear 1 ff102030"), 1u);
    EXPECT_EQ(GrDeviceGetSetting(device, GrDevSetting::kCaps), 0x02FBFDFFu);

    // The game is notified of a new size even if it has set this size itself.
    uint32_t width = 0;
    for (OsInputRecord record; OsInputNextRecord(record);)
        if (record.kind == OsInputKind::kResized) width = uint32_t(record.x);
    EXPECT_EQ(width, 400u);

    // A changed setting resets the device, and the first frame after the reset isn't shown.
    g_fake.Clear();
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 500);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kAntiAliasing, 3);
    for (int frame = 0; frame < 2; ++frame) {
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceEndFrame(device);
    }
    EXPECT_EQ(g_fake.Find("Reset"), std::vector<std::string>{"Reset 500x300"});
    EXPECT_EQ(g_fake.device->parameters.multisample, 4u);
    EXPECT_EQ(g_fake.Count("Present"), 1u);
}

TEST_F(Stage, ALostDeviceComesBackByItself) {
    HGrModel model = Model(Triangle(), Plain());
    Render({model});
    g_fake.presentResult = D3DERR_DEVICELOST;
    GrDeviceEndFrame(device);
    g_fake.presentResult = D3D_OK;
    g_fake.createResult = D3DERR_DEVICELOST;  // the device can't be reset yet
    g_fake.Clear();
    Render({model});
    GrDeviceEndFrame(device);
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 0u);
    g_fake.createResult = D3D_OK;
    g_fake.Clear();
    const uint32_t before = GrDeviceGetFrameCount(device);
    Render({model});
    EXPECT_EQ(g_fake.Count("Reset"), 1u);
    EXPECT_EQ(g_fake.Count("CreateBuffer"), 2u);  // the geometry is uploaded again
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);
    EXPECT_EQ(GrDeviceGetFrameCount(device), before + 1);
}

TEST_F(Stage, TheFrameRateLimitHolds) {
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kFrameRateLimit, 60);
    GrDeviceClear(device, kGrClearColor, 0);
    const auto start = std::chrono::steady_clock::now();
    for (int frame = 0; frame < 20; ++frame) GrDeviceEndFrame(device);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(300));
}

TEST_F(Stage, TheViewportCountsUpwardFromTheLowerEdge) {
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceSetViewport(device, {0.25f, 0, 0.75f, 0.5f});
    GrDeviceFlush(device);
    EXPECT_EQ(g_fake.Find("SetViewport").back(), "SetViewport 100 150 200 150");
}

TEST_F(Stage, HazeWithoutDepthStaysFinite) {
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceSetHaze(device, 0x808080, 1000, 1000);
    Render({Model(Triangle(), Plain())});
    // These are the constants of the matrix and of the haze.
    for (const auto& row : g_fake.device->constants)
        for (float value : row) EXPECT_TRUE(std::isfinite(value));
    EXPECT_EQ(g_fake.Find("SetRenderState 34").back(), "SetRenderState 34 " + std::to_string(0x808080));
}

}  // namespace
