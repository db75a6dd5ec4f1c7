// Models in front of a camera, drawn by the real device. They are written in the text format of sample/pack/Model.h.
#pragma once

#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/MdlMaterial.h"
#include "sample/pack/Material.h"
#include "sample/pack/Model.h"
#include "test/Engine/Frame/Offscreen.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Model/ModelArchive.h"

class ModelStage : public OffscreenDevice {
protected:
    ModelStage() {
        MdlSuspendReadiness(true);  // models appear at once, and drawing them waits for their textures
        GrLightSetDirection(Keep(GrLightCreate(GrLightKind::kDirectional, {255, 255, 255}, 1)), {0, 1, 0});
    }
    ~ModelStage() override {
        for (HandleRec* handle : m_handles) HandleClose(handle);
        MdlSuspendReadiness(false);
    }

    template <class Handle>
    Handle Keep(Handle handle) {
        m_handles.push_back(handle);
        return handle;
    }

    void PutTexture(uint32_t id, GrArgb color) {
        TestImage image(kImgArgb8888, {4, 4}, 1);
        std::fill_n(&image.At(0, 0), 16, color);
        Array<uint8_t> bytes;
        ImgTgaWrite(image, bytes);
        files.Put(id, {bytes.Data(), bytes.Count()});
    }
    void PutMaterial(uint32_t id, const char* text) {
        const std::string bytes = MaterialCompile(text, {});
        files.Put(id, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    }
    FileName PutModel(uint32_t id, const ModelRecords& model) {
        const std::string bytes = ModelWriteExpandedFile(model);
        return files.Put(id, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, kMdlStreamModel);
    }

    // Returns the colour in the middle of the screen, 100 units in front of the camera.
    GrArgb Look(HModel model, float seconds = 0, uint32_t flags = 0) {
        constexpr Vec3 kEye = {0, -100, -10}, kAhead = {0, 1, 0};
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1, 1000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, kEye, kEye + kAhead, kModelUp);
        ModelViewChanged(kEye, kAhead);
        ModelAdvanceTime(seconds);
        std::vector<HGrModel> drawn;
        ModelUpdate(model, &drawn, seconds, flags);
        GrModelBindViewList(drawn);
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, kNothing);
        GrDeviceRenderModels(device, drawn);
        GrDeviceFlush(device);
        TestImage picture(kImgArgb8888, kScreen, 1);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kScreen, picture.levels[0]);
        GrDeviceEndFrame(device);
        return picture.At(kScreen.width / 2, kScreen.height / 2) & 0xFFFFFF;
    }
    static constexpr GrArgb kNothing = 0x102030;

    ModelArchive files;

private:
    std::vector<HandleRec*> m_handles;
};
