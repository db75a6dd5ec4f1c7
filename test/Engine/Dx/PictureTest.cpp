// The real device draws pictures without a display.
#include <gtest/gtest.h>

#include <vector>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Dx/RealDevice.h"

namespace {

constexpr ImgSize kSize = {320, 240};

// Each test runs with both versions of Direct3D.
class Picture : public testing::TestWithParam<GrBackEndKind> {
protected:
    Picture() { device = CreateRealDevice(GetParam(), kSize); }
    ~Picture() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        HandleClose(device);
    }
    template <class Handle>
    Handle Keep(Handle handle) {
        handles.push_back(handle);
        return handle;
    }

    std::vector<GrArgb> Read() {
        std::vector<GrArgb> pixels(kSize.width * kSize.height);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, pixels.data());
        GrDeviceEndFrame(device);
        return pixels;
    }
    GrArgb Middle() { return Read()[kSize.width * (kSize.height + 1) / 2]; }

    HGrDevice device;
    std::vector<HandleRec*> handles;
};

INSTANTIATE_TEST_SUITE_P(, Picture, testing::Values(GrBackEndKind::kDx8, GrBackEndKind::kDx9),
                         [](const auto& info) { return info.param == GrBackEndKind::kDx8 ? "Dx8" : "Dx9"; });

TEST_P(Picture, AWindowIsCleared) {
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0xFF204060);
    EXPECT_EQ(Middle(), 0xFF204060);
}

TEST_P(Picture, HasASceneTargetOnlyInDirect3D9) {
    EXPECT_EQ(PostProcInitialize(), GetParam() == GrBackEndKind::kDx9);
    EXPECT_EQ(GrGetRenderTarget(kGrSceneTarget) != nullptr, GetParam() == GrBackEndKind::kDx9);
    PostProcShutdown();
}

TEST_P(Picture, PointLightsFallOffWithTheDistance) {
    struct Vertex {
        Vec3 position, normal;
    };
    const Vertex corners[] = {
        {{-1.5f, -1.5f, 16}, {0, 0, -1}}, {{0, 1.5f, 16.05f}, {0, 0, -1}}, {{1.5f, -1.5f, 16}, {0, 0, -1}}};
    const uint16_t indices[] = {0, 1, 2};
    HGrGeoset wall = Keep(GrGeosetCreate(kGrFvfPosition | kGrFvfNormal, 3, corners, indices));
    const GrDeviceStage state = {nullptr, kGrInputLightColor, 0, 16};
    const GrMaterialPass pass = {0, {&state, 1}};
    const GrModelPartDesc part = {wall, Keep(GrMaterialCreateWithStates({&pass, 1}, kGrMaterialTwoSided))};
    HGrModel model = Keep(GrModelCreate({&part, 1}));
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 0.1f, 1000);
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransScaleUniform(kGrStackWorld, 2);
    GrModelSetTransform(model, 0);
    GrModelBindView(model);
    // Each light adds 2/32 of the full brightness. With Direct3D 9, a shader has room for only seven lights.
    const uint32_t most = GetParam() == GrBackEndKind::kDx9 ? 7 : 8;
    for (uint32_t lights = 1; lights <= 8; ++lights) {
        HGrLight light = Keep(GrLightCreate(GrLightKind::kPoint, {255, 255, 255}, 1));
        GrLightSetRange(light, 64, 64);
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
        GrDeviceRenderModels(device, {&model, 1});
        EXPECT_NEAR(int(Middle() & 0xFF), int(std::min(lights, most)) * 255 * 2 / 32, 2) << lights;
    }
}

// The near wall is clear and the far one hidden, even if the haze begins and ends at the same distance. After a reset,
// the device shows the same.
TEST_P(Picture, HazeHidesWhatIsFar) {
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 1, 5000);
    HGrMaterial material = Keep(GrMaterialCreateFromColor(0xFFFF0000, kGrMaterialTwoSided));
    for (uint32_t width : {kSize.width, kSize.width + 10}) {
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, width);
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceSetHaze(device, 0x0000FF, 1000, 1000);
        for (const auto& [distance, color] : {std::pair{500.0f, 0xFF0000u}, {2000, 0x0000FF}}) {
            HGrModel wall = Keep(GrModelCreateQuad({-900, -900, 900, 900}, GrMapping::kWhole, distance, material));
            GrTransLoadIdentity(kGrStackWorld);
            GrModelSetTransform(wall, 0);
            GrModelBindView(wall);
            GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
            GrDeviceRenderModels(device, {&wall, 1});
            EXPECT_EQ(Middle() & 0xFFFFFF, color) << distance;
        }
    }
}

// Each bone moves a square of its own into place. Depending on the version, a shader has room for 67 bones or for 7.
// With more, the vertices are moved before they go to the device.
class BonesPicture : public Picture {
protected:
    void ExpectEachInItsPlace(uint32_t bones);
};
INSTANTIATE_TEST_SUITE_P(, BonesPicture, testing::Values(GrBackEndKind::kDx8, GrBackEndKind::kDx9),
                         [](const auto& info) { return info.param == GrBackEndKind::kDx8 ? "Dx8" : "Dx9"; });

TEST_P(BonesPicture, EveryBoneMovesItsOwnVertices) {
    for (uint32_t bones : {7, 67, 70}) ExpectEachInItsPlace(bones);
}

void BonesPicture::ExpectEachInItsPlace(uint32_t bones) {
    constexpr uint32_t kColumns = 10;
    struct Vertex {
        Vec3 position;
        uint32_t bone;
    };
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<uint32_t> slotCounts(bones, 1), slots;
    for (uint32_t bone = 0; bone < bones; ++bone) {
        const auto first = uint16_t(vertices.size());
        for (const Vec2& corner : {Vec2{0, 0}, {16, 0}, {0, 16}, {16, 16}})
            vertices.push_back({{corner.x, corner.y, 1}, bone});
        for (int corner : {0, 1, 2, 2, 1, 3}) indices.push_back(uint16_t(first + corner));
        slots.push_back(bone);
    }
    HGrGeoset squares = Keep(GrGeosetCreate(kGrFvfPosition | kGrFvfBone, uint32_t(vertices.size()), vertices.data(),
                                            indices, {slotCounts, slots}));
    const GrDeviceStage state = {nullptr, kGrInputTintColor, 0, 16};
    const GrMaterialPass pass = {0, {&state, 1}};
    const GrModelPartDesc part = {squares, Keep(GrMaterialCreateWithStates({&pass, 1}, kGrMaterialTwoSided))};
    HGrModel model = Keep(GrModelCreate({&part, 1}));
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransOrtho(kGrStackProjection, {0, 0, float(kSize.width), float(kSize.height)}, 2);
    for (uint32_t bone = 0; bone < bones; ++bone) {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, {float(bone % kColumns * 32), float(bone / kColumns * 32), 0});
        GrModelSetTransform(model, bone);
    }
    GrModelBindView(model);
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
    GrDeviceRenderModels(device, {&model, 1});
    const std::vector<GrArgb> pixels = Read();
    for (uint32_t place = 0; place < 7 * kColumns; ++place) {
        const uint32_t x = place % kColumns * 32 + 8, y = kSize.height - 1 - (place / kColumns * 32 + 8);
        EXPECT_EQ(pixels[y * kSize.width + x] & 0xFFFFFF, place < bones ? 0xFFFFFFu : 0u) << place;
    }
}

}  // namespace
