// The graphics layer on the fake Direct3D, with a camera and something to draw.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "Engine/Dx/DxDev.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Dx/FakeD3D.h"
#include "test/Engine/Graphics/TestDevice.h"

// Replaces the Host's Direct3D while this object exists.
class FakeLibrary {
public:
    FakeLibrary(DxBackEnd& backEnd, IDirect3D* create()) : m_backEnd(backEnd), m_before(backEnd.create) {
        DxBindSetLibrary(backEnd, create);
    }
    ~FakeLibrary() { DxBindSetLibrary(m_backEnd, m_before); }

private:
    DxBackEnd& m_backEnd;
    IDirect3D* (*m_before)();
};

// A back-end's device alone, to test what can't be seen in the stream of commands.
template <class Device>
class BenchOf : public testing::Test {
    FakeLibrary m_library;

protected:
    BenchOf(DxBackEnd& backEnd, IDirect3D* create()) : m_library(backEnd, create) {
        g_fake = {};
        DxBindAddRef(device.backEnd);
        device.layer = GrDdiGetCallbacks();
        device.layer.deviceGetSetting = [](GrDeviceId, GrDevSetting, uint32_t&) { return false; };
        device.CreateDirect3D(0, {});
    }

    Device device;
};

class StageBase : public testing::Test {
protected:
    StageBase(DxBackEnd& backEnd, IDirect3D* create(), GrBackEndKind kind, GrDdiExecute execute)
        : m_library(backEnd, create) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        g_fake = {};
        GrBackEndRegister(kind, execute);
        device = CreateTestDevice(kind, {400, 300});
        GrTransLoadIdentity(kGrStackWorld);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.5f, 1000);
        GrTransLoadIdentity(kGrStackView);  // at the origin, looking along z
    }
    ~StageBase() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        HandleClose(device);
    }
    template <class Handle>
    Handle Keep(Handle handle) {
        handles.push_back(handle);
        return handle;
    }

    // Returns a triangle in front of the camera.
    HGrGeoset Triangle(GrFvf format = kGrFvfPosition | kGrFvfNormal, float depth = 10) {
        const Vec3 corners[] = {{-1, -1, depth}, {0, 1, depth}, {1, -1, depth}};
        const uint32_t size = GetFvfVertexSize(format);
        std::vector<uint8_t> vertices(3 * size);
        for (uint32_t i = 0; i < 3; ++i) std::memcpy(&vertices[i * size], &corners[i], sizeof(Vec3));
        const uint16_t indices[] = {0, 1, 2};
        return Keep(GrGeosetCreate(format, 3, vertices.data(), indices));
    }
    // Returns a material without a texture. `inputs` says whether the material's colour is lit.
    HGrMaterial Plain(uint32_t inputs = kGrInputLightColor, uint32_t flags = kGrMaterialTwoSided,
                      uint32_t passCount = 1) {
        const GrDeviceStage state = {nullptr, inputs, 0, 16};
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

private:
    FakeLibrary m_library;
};
