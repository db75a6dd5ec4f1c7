// The textures of the water, and the materials that each technique makes of them.
#pragma once

#include <string>

#include "Base/rtl/Owned.h"
#include "Engine/Image/Image.h"
#include "Engine/Map/Water/Water.h"

// From the simplest to the best. Each needs at least what the ones before it need.
enum class WaterTechnique : uint32_t {
    kPlain,   // only the pattern
    kFrames,  // a flat reflection, under an animation of waves
    kBump,    // waves bend the reflection
    kShader,  // like kBump, with a reflection that depends on the viewing angle
    kGlint,   // like kShader, with glittering sunlight
};

// The model's slots for texture transforms.
enum WaterTransform : int32_t { kWaterPattern, kWaterMirror, kWaterWaves, kWaterGlint };

struct WaterTextureNames {
    std::vector<std::u16string> frames;
    std::u16string pattern, waves;
};

// The textures that a technique needs. The others are null.
struct WaterTextures {
    Owned<HGrTexture> pattern, reflection, color, waves, fresnel, glint;
    std::vector<Owned<HGrTexture>> frames;
};
// Makes all textures but the reflection.
WaterTextures WaterMakeTextures(WaterTechnique technique, const WaterTextureNames& names, GrArgb color);
ImgSize WaterReflectionSize(ImgSize screen, bool isHigh);

// Returns one material, or one for each frame of the waves' animation. Empty: the device can't draw them.
std::vector<Owned<HGrMaterial>> WaterMakeMaterials(WaterTechnique technique, const WaterTextures& textures);
