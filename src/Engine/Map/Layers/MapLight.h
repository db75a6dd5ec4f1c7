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
    float intensity;  // negative: it darkens
};

struct MapLight {
    std::vector<LightRecord> records;
    std::vector<Owned<HGrLight>> lights;  // one for each; none where nothing is drawn
};

constexpr uint32_t kMapLightMagic = 0x4554494C, kMapLightVersion = 2;
constexpr float kMapLightWeakest = -30, kMapLightStep = 0.234375f;  // of the byte that holds the intensity

bool MapLightImport(MapLight& layer, ByteCursor data);
void MapLightAdd(MapLight& layer, const LightRecord& record);
