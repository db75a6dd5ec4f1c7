// Treats arbitrary bytes like a downloaded model: they are expanded, loaded, built, combined, moved and drawn, on a
// back-end that draws nothing.
#pragma once

#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/ModelCluster.h"
#include "Engine/Model/ModelCollision.h"
#include "test/Engine/Graphics/IdleDevice.h"
#include "test/Engine/Model/ModelArchive.h"

class ModelTrial {
public:
    static constexpr uint32_t kFile = 5000;

    ModelTrial() {
        FileArchiveSetAutoCommit(nullptr, false);
        MdlSuspendReadiness(true);
    }
    ~ModelTrial() { MdlSuspendReadiness(false); }

    // Returns whether the bytes made a model. If they didn't, a pillar stands in its place.
    bool Try(ByteCursor source) {
        files.log.clear();
        FileArchiveRemoveId(nullptr, kFile);
        const std::u16string name(files.Put(kFile, source));
        const Owned model(ModelCreate(name.c_str(), {})), body(ModelCreateCombined(name.c_str(), {}));
        ModelCombineFileIds(body, std::array{kFile, kFile});
        ModelSetDebugModel(body, ModelDebugKind(source.size() % 11));
        ModelQueryAltitude(model, {}, 1, 2);
        const ModelClusterPieces clusters = ModelBuildClusters({&name, 1});
        HandleCloseSafe(clusters.pieces[0].geoset);
        for (HGrTexture texture : clusters.textures) HandleClose(texture);
        for (float distance : {200.0f, 900.0f, 3000.0f}) {
            Draw(std::array{model.Get(), body.Get()}, {0, -distance, -40});
            ModelSetAlpha(model, 100);
        }
        return ModelIsBuilt(model);
    }

    ModelArchive files;

private:
    void Draw(std::span<const HModel> models, const Vec3& eye) {
        constexpr float kStep = 0.3f;
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1, 5000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, eye, {}, kModelUp);
        ModelViewChanged(eye, kModelForward);
        ModelAdvanceTime(kStep);
        std::vector<HGrModel> drawn;
        for (HModel model : models) ModelUpdate(model, &drawn, kStep);
        GrModelBindViewList(drawn);
        GrDeviceRenderModels(m_device, drawn);
        GrDeviceEndFrame(m_device);
    }

    const Owned<HGrDevice> m_device = CreateIdleDevice();
};

// Adds to the test model everything that only the compact form has, and an event that attaches the model to itself.
inline void AddTrialExtras(auto& model) {
    model.reduction[0] = 1;
    model.reduction[1] = 8;
    model.outline = {{.position = {1, 2, 3}}, {.flags = kModelOutlineEnds}};
    model.sightHulls = {{1, {{1, 0, 0, -4}, {0, 1, 0, -4}}}};
    model.anim.attachKey = 0x8EBF;
    model.anim.modelNames = {std::u16string(FileIdToName(ModelTrial::kFile))};
    model.anim.events[0].time = 0;
}
