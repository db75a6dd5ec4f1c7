// Lamps that a map's author placed without a model.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrLight.h"

struct LightRecord {
    Vec3 position;
    float near, far;
    GrColorBytes color;
    float intensity;  // negative: the lamp darkens
};

struct MapLight {
    std::vector<LightRecord> records;
    std::vector<Owned<HGrLight>> lights;  // one for each record; none in a context that draws nothing
};

constexpr uint32_t kMapLightMagic = 0x4554494C, kMapLightVersion = 2;
// The file has a byte for the intensity: 0 stands for the weakest, and each step up adds kMapLightIntensityStep.
constexpr float kMapLightLeastIntensity = -30, kMapLightIntensityStep = 60.0f / 256;

bool MapLightImport(MapLight& layer, ByteCursor data);
void MapLightAdd(MapLight& layer, const LightRecord& record);
