// Draw batches: the items that the graphics layer has sorted are turned into draw calls. Consecutive items with the
// same material are drawn together.
#pragma once

#include "Engine/Dx/DxBuffer.h"
#include "Engine/Graphics/GrDdi.h"

struct DxDevice;

struct DxLight {
    bool isPoint = false;
    Vec3 place{};  // position of a point light, direction of a directional light
    Vec4 diffuse{}, ambient{};
    float range = 1;
    bool isEverywhere = false;  // its range is unlimited
};
constexpr uint32_t kDxLights = 32;
constexpr float kDxFarthestLight = 1e19f;  // the longest range of a light: its square is still a finite float
constexpr float kDxLightFalloff = 32;      // strength of a point light = range / (kDxLightFalloff * distance)

// The view with which a batch is being drawn.
struct DxBatchView {
    bool isInBatch = false;
    GrViewId view;
    GrCamera camera{};  // the camera of `view`
    GrMatrix4x4 viewProjection{};
};

struct DxDrawItem {
    const GrDraw* draw;
    const GrCmdBatchMaterial* material;
    const GrCmdBatchTextureSet* textures;
    DxGeometry geometry;
    uint32_t group;  // sorts the items of a state group by vertex format
};

// The lights that shine on an item.
struct DxDrawLights {
    static constexpr uint32_t kMost = 8;  // lights of each kind
    const DxLight* directional[kMost];
    const DxLight* point[kMost];
    uint32_t directionalCount, pointCount;
    Vec4 ambient;
};
DxDrawLights DxCollectLights(const DxDevice& device, const DxDrawItem& item);

// The flags of a pass. They determine which states are set for each item.
enum DxPassFlags : uint32_t {
    kDxPassNoColor = 0x4,
    kDxPassOnlyAlpha = 0x8,
    kDxPassTestsDepth = 0x10,  // drawn at any visible depth, not only at that of the first pass
    kDxPassIgnoresDepth = 0x20,
    kDxPassKeepsDepth = 0x40,   // writes no depth
    kDxPassSameDepth = 0x80,    // drawn only at exactly the depth of an earlier pass
    kDxPassBump = 0x400,        // some stages need a matrix for their bump map
    kDxPassTransforms = 0x800,  // some stages transform their texture coordinates
};
constexpr int32_t kDxTransformBump = 0x100;  // flag in a stage's transform: the transform is for a bump map
void DxSetItemStates(DxDevice& device, const DxDrawItem& item, uint32_t pass, uint32_t flags);
void DxSetBumpMatrices(DxDevice& device, const DxDrawItem& item, std::span<const int32_t> transforms);

void DxSetLight(DxDevice& device, const GrCmdSetLight& command);
GrDdiResult DxDrawBatch(DxDevice& device, const GrCmdDrawBatch& batch);
