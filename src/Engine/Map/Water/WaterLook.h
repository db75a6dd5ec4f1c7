// What the water is drawn with: its textures, and the materials that each technique makes of them.
#pragma once

#include <string>

#include "Base/rtl/Owned.h"
#include "Engine/Image/Image.h"
#include "Engine/Map/Water/Water.h"

enum class WaterTechnique : uint32_t {
    kPlain,   // the pattern alone
    kFrames,  // a flat reflection, under waves that are played like a film
    kBump,    // waves bend the reflection
    kShader,  // and it grows with the angle
    kGlint,   // and the sun glitters
};

// A model's slots for texture coordinates.
enum WaterTransform : int32_t { kWaterPattern, kWaterMirror, kWaterWaves, kWaterGlint };

struct WaterTextureNames {
    std::vector<std::u16string> frames;
    std::u16string pattern, waves;
};

// Only those that a technique needs.
struct WaterTextures {
    Owned<HGrTexture> pattern, reflection, color, waves, fresnel, glint;
    std::vector<Owned<HGrTexture>> frames;
};
// All but the reflection.
WaterTextures WaterMakeTextures(WaterTechnique technique, const WaterTextureNames& names, GrArgb color);
ImgSize WaterReflectionSize(ImgSize screen, bool isHigh);

// One, or one for each frame. None: the device can't draw them.
std::vector<Owned<HGrMaterial>> WaterMakeMaterials(WaterTechnique technique, const WaterTextures& textures);
