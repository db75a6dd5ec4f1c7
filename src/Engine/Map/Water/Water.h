// The sea of a map: one large disc that rises and falls. It uses the best of five techniques that the device can draw.
//
//     if (WaterUpdate(*water, seconds, eye, light, params)) WaterRenderReflection(*water, mirroredModels);
//     WaterAddToDrawList(*water, models);       // with the eye moved above the origin, where the disc is
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapParams.h"

struct WaterLayer;
void WaterDestroy(WaterLayer* water);
struct WaterDeleter {
    void operator()(WaterLayer* water) const { WaterDestroy(water); }
};
using WaterPtr = std::unique_ptr<WaterLayer, WaterDeleter>;

constexpr uint32_t kWaterFrames = 32;
WaterPtr WaterCreate();
WaterPtr WaterImport(ByteCursor data, MapFileList frames);  // grey pictures replace missing `frames`

void WaterSetReflectionQuality(WaterLayer& water, bool isHigh);
void WaterSetPattern(WaterLayer& water, std::u16string_view name);  // a texture that floats on the water; empty: none
void WaterSetWaves(WaterLayer& water, std::u16string_view name);    // a texture of slopes; empty: generated ripples

// The map's file has these values in the same order.
struct WaterValues {
    float swell;
    float waveDensity;
    float waveStrength;  // above 0: the waves bend the reflection
    float waveSpeed;
    float patternDensity;
    float patternSpeed;
    float fresnel;  // above 0: reflects more at flat viewing angles
    float glint;    // the sun glitters on the water if neither this nor `fresnel` is 0
    float glintSize;
};
struct WaterParams {
    float level;  // counts upwards: the surface rises and falls around z = -level
    float radius;
    WaterValues values;
    Vec2 wind;  // a unit vector
    GrArgb color, patternColor;
};
struct WaterLight {
    Vec3 direction;
    GrArgb color;
};
// Call this once per frame, with the camera on the transform stacks. Returns whether the water needs a reflection.
bool WaterUpdate(WaterLayer& water, float seconds, const Vec3& position, const WaterLight& light,
                 const WaterParams& params);
float WaterGetSurface(const WaterLayer& water);  // the z of the surface

void WaterAddToDrawList(const WaterLayer& water, std::vector<HGrModel>& models);
void WaterRenderReflection(const WaterLayer& water, std::span<const HGrModel> models);
