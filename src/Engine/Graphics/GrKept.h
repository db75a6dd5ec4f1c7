// Remembers how a list of models was drawn. While no model of the list changes, the list is drawn again without looking
// at the models one by one:
//
//     GrKeptDrawing drawing;                                  // one for each list
//     GrDeviceRenderOrRepeat(device, models, drawing);        // in every frame
//
// This suits models that stay the same for many frames, such as those of the interface. A GrKeptDrawing doesn't keep
// its models alive.
#pragma once

#include <array>
#include <vector>

#include "Engine/Graphics/GrDevice.h"

class CIGrMaterial;
class CIGrModel;

using GrLayerTotals = std::array<float, 32>;  // an entry for each layer (GrModelSetLayer)
struct GrRenderTotals {
    uint32_t triangles = 0, vertices = 0;
    uint32_t parts = 0, queuedParts = 0;  // all parts of the models, and those that are drawn
    uint32_t matrices = 0;
    GrLayerTotals layerTriangles{};
};

struct GrKeptDrawing {
    GrKeptDrawing() = default;
    GrKeptDrawing(const GrKeptDrawing&) = delete;
    ~GrKeptDrawing() { Forget(); }
    void Forget();
    bool IsKept() const { return !models.empty(); }

    bool hasSameList = false;        // set by drawing; the list's owner clears it when the list may have changed
    std::vector<uint64_t> versions;  // the models' versions when the list was last drawn

    // The kept drawing, valid while `models` isn't empty. A model that changes calls Forget.
    std::vector<CIGrModel*> models;
    GrDeviceId device;
    uint32_t shaderLevel = 0;
    bool isQueued = false;  // the drawing and its models wait in the device's queue
    std::vector<uint8_t> commands;
    std::vector<CIGrMaterial*> materials;
    std::vector<GrTextureId> textures;
    uint32_t textureIdsVersion = 0;  // GrTextureIdsVersion() when `textures` was filled
    struct Depth {
        uint32_t id;
        float depth;
    };
    std::vector<Depth> textureDepths, materialDepths;
    GrRenderTotals totals;
};
void GrDeviceRenderOrRepeat(HGrDevice device, std::span<const HGrModel> models, GrKeptDrawing& drawing);
