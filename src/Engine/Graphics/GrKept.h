// How a list of models was drawn. While none of them changes, it is drawn again without a look at any of them:
//
//     GrKeptDrawing drawing;                                  // one for each list
//     GrDeviceRenderKeptModels(device, models, drawing);      // in every frame
//
// It suits models that stand still for many frames, as those of the interface do, and keeps none of them alive.
#pragma once

#include <array>
#include <vector>

#include "Engine/Graphics/GrDevice.h"

class CIGrMaterial;
class CIGrModel;

using GrLayerTotals = std::array<float, 32>;  // by the layers of the models
struct GrRenderTotals {
    uint32_t triangles = 0, vertices = 0;
    uint32_t parts = 0, queuedParts = 0;
    uint32_t matrices = 0;
    GrLayerTotals layerTriangles{};
};

struct GrKeptDrawing {
    GrKeptDrawing() = default;
    GrKeptDrawing(const GrKeptDrawing&) = delete;
    ~GrKeptDrawing() { Forget(); }
    void Forget();
    bool IsKept() const { return !models.empty(); }

    bool hasSameList = false;        // the owner of the list clears this when it may hold other models
    std::vector<uint64_t> versions;  // of the models, when they were drawn last

    std::vector<CIGrModel*> models;  // they have it forgotten when they change; all below is theirs
    GrDeviceId device;
    uint32_t shaderLevel = 0;
    bool isQueued = false;  // and so are they
    std::vector<uint8_t> commands;
    std::vector<CIGrMaterial*> materials;
    std::vector<GrTextureId> textures;
    uint32_t textureGeneration = 0;
    struct Depth {
        uint32_t id;
        float depth;
    };
    std::vector<Depth> textureDepths, materialDepths;
    GrRenderTotals totals;
};
void GrDeviceRenderKeptModels(HGrDevice device, std::span<const HGrModel> models, GrKeptDrawing& drawing);
