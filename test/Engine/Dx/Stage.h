// The graphics layer on the fake Direct3D, with a camera and something to draw.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Dx9/Dx9Dev.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Dx/FakeD3D.h"

class Stage : public testing::Test {
protected:
    Stage() {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        g_fake = {};
        DxBindSetLibrary(Dx9GetVersion(), FakeD3DCreate);
        GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
        device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 400);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, 300);
        GrDeviceSetMode(device, GrDevMode::kWindowed);
        GrTransLoadIdentity(kGrStackWorld);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.5f, 1000);
        GrTransLoadIdentity(kGrStackView);  // at the origin, looking along z
    }
    ~Stage() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        HandleClose(device);
        DxBindSetLibrary(Dx9GetVersion(), HostD3DCreate);
    }
    template <class Handle>
    Handle Keep(Handle handle) {
        handles.push_back(handle);
        return handle;
    }

    // One triangle in front of the camera, at this depth.
    HGrGeoset Triangle(GrFvf format = kGrFvfPosition | kGrFvfNormal, float depth = 10) {
        const Vec3 corners[] = {{-1, -1, depth}, {0, 1, depth}, {1, -1, depth}};
        const uint32_t size = GetFvfVertexSize(format);
        std::vector<uint8_t> vertices(3 * size);
        for (uint32_t i = 0; i < 3; ++i) std::memcpy(&vertices[i * size], &corners[i], sizeof(Vec3));
        const uint16_t indices[] = {0, 1, 2};
        return Keep(GrGeosetCreate(format, 3, vertices.data(), indices));
    }
    // Without a texture: its colour, lit or not.
    HGrMaterial Plain(uint32_t inputs = kGrInputBColor, uint32_t flags = kGrMaterialTwoSided, uint32_t passCount = 1) {
        const GrMaterialState state = {nullptr, inputs, 0, 16};
        const std::vector<GrMaterialPass> passes(passCount, {0, {&state, 1}});
        return Keep(GrMaterialCreateWithStates(passes, flags));
    }
    HGrModel Model(HGrGeometry geometry, HGrMaterial material) {
        const GrModelPartDesc part = {geometry, material};
        HGrModel model = Keep(GrModelCreate({&part, 1}));
        GrModelSetTransform(model, 0);
        GrModelBindView(model);
        return model;
    }
    void Render(std::initializer_list<HGrModel> models) {
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
        GrDeviceRenderModels(device, {models.begin(), models.size()});
        GrDeviceFlush(device);
    }

    HGrDevice device;
    std::vector<HandleRec*> handles;
};
