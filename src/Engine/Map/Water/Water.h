// The sea of a map: one large disc that swells, in the best of five looks that the device can draw.
//
//     if (WaterUpdate(*water, seconds, eye, light, params)) WaterRenderReflection(*water, mirroredModels);
//     WaterAddToDrawList(*water, models);       // for a view whose eye stands above the origin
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
WaterPtr WaterImport(ByteCursor data, MapFileList frames);  // no frames, or too few: grey ones

void WaterSetReflectionQuality(WaterLayer& water, bool isHigh);
void WaterSetPattern(WaterLayer& water, std::u16string_view name);  // the pattern that floats on it; empty: none
void WaterSetWaves(WaterLayer& water, std::u16string_view name);    // its waves' slopes; empty: made-up ripples

// In the order in which maps have them.
struct WaterValues {
    float swell;
    float waveScale;
    float waveStrength;  // above 0: the waves bend the reflection
    float waveSpeed;
    float patternScale;
    float patternSpeed;
    float fresnel;  // above 0: it reflects the more the flatter one looks at it
    float glint;    // not 0, too: the sun glitters on it
    float glintSize;
};
struct WaterParams {
    float level;  // an altitude: the surface swells around z = -level
    float radius;
    WaterValues values;
    Vec2 wind;  // of length 1
    GrArgb color, patternColor;
};
struct WaterLight {
    Vec3 direction;
    GrArgb color;
};
// Once a frame, under the camera's view. True: it wants a reflection.
bool WaterUpdate(WaterLayer& water, float seconds, const Vec3& position, const WaterLight& light,
                 const WaterParams& params);
float WaterGetSurface(const WaterLayer& water);  // its z

void WaterAddToDrawList(const WaterLayer& water, std::vector<HGrModel>& models);
void WaterRenderReflection(const WaterLayer& water, std::span<const HGrModel> models);
