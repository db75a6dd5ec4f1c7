#include <gtest/gtest.h>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Water/Water.h"
#include "Engine/Map/Water/WaterLook.h"
#include "sample/pack/Content.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Model/ModelArchive.h"
#include "test/SampleFolder.h"

namespace {

constexpr ImgSize kScreen = {256, 256};
constexpr WaterParams kBlue = {0, 33941, {0, 1, 0, 1, 1, 1, 0, 0, 0.2f}, {1, 0}, 0xC00000FF, 0x00FFFFFF};

// A blue sea under a red sky, with a black floor and a green sun low ahead.
class Sea : public testing::TestWithParam<int> {
protected:
    Sea() {
        device.Reset(CreateRealDevice(GetParam() == 8 ? GrBackEndKind::kDx8 : GrBackEndKind::kDx9, kScreen));
        GrDeviceApplySettings(device);
        for (const ContentFile& file : ContentFind(SampleFolder() / "content/materials")) {
            const std::string bytes = ContentCompile(file);
            files.Put(file.id, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        }
        GrTransLoadIdentity(kGrStackProjection);
        GrTransFrustum(kGrStackProjection, {-30000, -30000, 30000, 30000}, 40000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, kEye, {0, 1000, kEye.z}, {0, 0, -1});
    }

    TestImage Draw(const WaterParams& params, GrArgb floor = 0xFF000000) {
        const Owned red(GrMaterialCreateFromColor(0xFFFF0000, kGrMaterialTwoSided));
        const Owned sky(GrModelCreateCylinder({0, 0}, -1, -20000, 3000, 16, red));
        GrTransLoadIdentity(kGrStackWorld);
        GrModelSetTransform(sky, 0);
        if (WaterUpdate(*water, 0, kEye, {MathVec3Normalize({0, -1, 0.3f}), 0xFF00FF00}, params)) {
            GrTransPush(kGrStackView);
            GrTransLoadIdentity(kGrStackView);
            GrTransLookAt(kGrStackView, {0, 0, -kEye.z}, {0, 1000, -kEye.z}, {0, 0, -1});
            GrModelBindView(sky);
            WaterRenderReflection(*water, std::array{sky.Get()});
            GrTransPop(kGrStackView);
        }
        std::vector<HGrModel> models;
        WaterAddToDrawList(*water, models);
        GrModelBindViewList(models);
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, floor);
        GrDeviceRenderModels(device, models);
        GrDeviceFlush(device);
        TestImage picture(kImgArgb8888, kScreen, 1);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kScreen, picture.levels[0]);
        GrDeviceEndFrame(device);
        return picture;
    }

    static constexpr Vec3 kEye = {0, 0, -200};
    ModelArchive files;
    Owned<HGrDevice> device;
    WaterPtr water = WaterCreate();
};

int Red(GrArgb color) { return color >> 16 & 255; }
int Green(GrArgb color) { return color >> 8 & 255; }
int Blue(GrArgb color) { return color & 255; }

TEST_P(Sea, MirrorsTheSkyInEveryTechnique) {
    const struct {
        float waveStrength, fresnel, glint;
    } cases[] = {{0, 0, 0}, {0.2f, 0, 0}, {0, 1, 0}, {0.2f, 1, 0}, {0.2f, 1, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        WaterParams params = kBlue;
        params.values.waveStrength = c.waveStrength;
        params.values.fresnel = c.fresnel;
        params.values.glint = c.glint;
        TestImage picture = Draw(params);
        const GrArgb far = picture.At(20, 150), near = picture.At(20, 250);
        EXPECT_EQ(picture.At(128, 100) & 0xFFFFFF, 0u);
        EXPECT_GT(Red(far), 30);
        EXPECT_GT(Blue(near), 120);
        EXPECT_EQ(Red(far) > Red(near) + 60, c.fresnel > 0);  // flat angles reflect more
        EXPECT_EQ(Green(picture.At(128, 128 + 51)) > 40, c.glint > 0);
        EXPECT_EQ(Green(near), 0);
    }
    EXPECT_TRUE(files.log.empty()) << files.log[0];
}

TEST_P(Sea, ShowsItsPatternWithoutRenderTargets) {
    GrDeviceClearCaps(device, kGrCapsRenderTargets | kGrCapsPixelShaders);
    WaterParams params = kBlue;
    params.patternColor = 0x80FFFFFF;
    EXPECT_FALSE(WaterUpdate(*water, 0, kEye, {}, params));
    EXPECT_NEAR(Blue(Draw(params, 0xFF0000C8).At(20, 250)), 100, 2);  // the floor's colour, half covered by black
}

TEST_P(Sea, AsksForNoReflectionThatWouldBeInvisible) {
    const struct {
        GrArgb color, pattern;
        bool isDrawn, reflects;
    } cases[] = {{0x80000000, 0, true, true},
                 {0, 0x80000000, true, false},
                 {0x80000000, 0xFF000000, true, false},
                 {0, 0, false, false}};
    for (const auto& c : cases) {
        WaterParams params = kBlue;
        params.color = c.color;
        params.patternColor = c.pattern;
        EXPECT_EQ(WaterUpdate(*water, 0, kEye, {}, params), c.reflects);
        std::vector<HGrModel> models;
        WaterAddToDrawList(*water, models);
        EXPECT_EQ(!models.empty(), c.isDrawn);
    }
}

TEST_P(Sea, Swells) {
    WaterParams params = kBlue;
    params.level = 40;
    params.values.swell = 3;
    WaterUpdate(*water, 2.7f, kEye, {}, params);
    EXPECT_NEAR(WaterGetSurface(*water), 6 * (0.75f * 0.6979f + 0.5f * 0.5817f) - 40, 0.01f);
}

INSTANTIATE_TEST_SUITE_P(Direct3D, Sea, testing::Values(8, 9));

TEST(Water, ReflectionsFitTheScreen) {
    const struct {
        ImgSize screen;
        bool isHigh;
        ImgSize size;
    } cases[] = {{{1024, 768}, true, {1024, 512}}, {{1024, 768}, false, {512, 256}}, {{3840, 2160}, true, {1024, 512}},
                 {{300, 900}, true, {256, 256}},   {{2000, 70}, true, {512, 64}},    {{1, 768}, true, {0, 0}}};
    for (const auto& c : cases) EXPECT_EQ(WaterReflectionSize(c.screen, c.isHigh), c.size) << &c - cases;
}

}  // namespace
