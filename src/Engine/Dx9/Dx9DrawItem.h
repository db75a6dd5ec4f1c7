// One drawing of a batch, and the values that its shaders wait for.
#pragma once

#include "Engine/Dx9/Dx9Dev.h"

struct Dx9DrawItem {
    const GrDraw* draw;
    const GrCmdBatchMaterial* material;
    const GrCmdBatchTextureSet* textures;
    Dx9Geometry geometry;
    uint32_t group;  // within a state group: of like vertex formats
};

// The lights that shine on it.
struct Dx9DrawLights {
    static constexpr uint32_t kMost = 8;  // of each kind
    const Dx9Light* directional[kMost];
    const Dx9Light* point[kMost];
    Dx9LightCounts counts;
    Vec4 ambient;
};

void Dx9SetView(Dx9Device& device, GrViewId view);  // the camera for what follows
void Dx9SendConstants(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass, const Dx9DrawLights& lights,
                      std::span<const Dx9Constant> constants);
void Dx9SendPixelConstants(Dx9Device& device, const Dx9DrawItem& item, const Dx9DrawLights& lights,
                           const Dx9Program& program);
