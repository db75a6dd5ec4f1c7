// Pictures, drawn by the real device without a display.
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Dx9/Dx9Enum.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr ImgSize kSize = {320, 240};

class Picture : public testing::Test {
protected:
    Picture() {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        Dx9BindSetLibrary(Direct3DCreate9);
        GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
        device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
        GrDeviceSetMode(device, GrDevMode::kWindowed);
    }
    ~Picture() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        HandleClose(device);
    }
    template <class Handle>
    Handle Keep(Handle handle) {
        handles.push_back(handle);
        return handle;
    }

    // The pixel in the middle.
    GrArgb Middle() {
        std::vector<GrArgb> pixels(kSize.width * kSize.height);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, pixels.data());
        GrDeviceEndFrame(device);
        return pixels[kSize.width * (kSize.height + 1) / 2];
    }

    HGrDevice device;
    std::vector<HandleRec*> handles;
};

TEST_F(Picture, AWindowIsCleared) {
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0xFF204060);
    EXPECT_EQ(Middle(), 0xFF204060);
}

TEST_F(Picture, PointLightsFallOffWithTheDistance) {
    struct Vertex {
        Vec3 position, normal;
    };
    const Vertex corners[] = {{{-3, -3, 32}, {0, 0, -1}}, {{0, 3, 32.1f}, {0, 0, -1}}, {{3, -3, 32}, {0, 0, -1}}};
    const uint16_t indices[] = {0, 1, 2};
    HGrGeoset wall = Keep(GrGeosetCreate(kGrFvfPosition | kGrFvfNormal, 3, corners, indices));
    const GrMaterialState state = {nullptr, kGrInputBColor, 0, 16};
    const GrMaterialPass pass = {0, {&state, 1}};
    const GrModelPartDesc part = {wall, Keep(GrMaterialCreateWithStates({&pass, 1}, kGrMaterialTwoSided))};
    HGrModel model = Keep(GrModelCreate({&part, 1}));
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 0.1f, 1000);
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(model, 0);
    GrModelBindView(model);
    // Each adds two parts of 32; the eighth is beyond what a shader takes.
    for (uint32_t lights = 1; lights <= 8; ++lights) {
        HGrLight light = Keep(GrLightCreate(GrLightKind::kPoint, {255, 255, 255}, 1));
        GrLightSetRange(light, 64, 64);
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
        GrDeviceRenderModels(device, {&model, 1});
        EXPECT_NEAR(int(Middle() & 0xFF), int(std::min(lights, 7u)) * 255 * 2 / 32, 2) << lights;
    }
}

}  // namespace
