// How a terrain looks. One chunk at a time gets its light (TrnTexLight.h), unless it is in high detail a painting of
// its grounds (TrnTexBlend.h), and a material that shows both on this device (TrnMaterial.cpp).
#pragma once

#include "Engine/Terrain/TrnChunk.h"
#include "Engine/Terrain/TrnData.h"
#include "Engine/Terrain/TrnTexBlend.h"
#include "Engine/Terrain/TrnTexLight.h"

struct TrnLight {
    float ambient = 0.55f, diffuse = 0.7f;
    float elevation = 0.6981317f;  // of the sun, in radians
    uint16_t shadowColor = 0;      // RGB 565
};

// The textures of the chunk whose turn it is.
struct TrnTexWork {
    enum class Stage { kShadows, kLight, kEncodeLight, kBlend, kMips, kMaterial };
    Stage stage = Stage::kShadows;
    uint32_t row = 0, cellLevel = 0;  // where the stage goes on
    RandomPm variants;
    TrnShadowImage shadows;
    TrnLightTexels texels;
    ImgPicture light, colors;
};

struct TrnTexState {
    TrnTextureMode mode = TrnTextureMode::kNormal;
    int32_t detail = 0;
    bool isBright = false;  // which of the material files it takes
    TrnLight light;
    TrnShine shine;
    std::u16string shineTextureName;
    TrnCubeMapSource cubeMapSource = nullptr;

    std::vector<TrnTexFileEntry> textures;
    std::vector<uint16_t> averageColors;
    TrnAtlas atlas;

    // Made when first needed: a terrain that only answers questions never touches the graphics layer.
    Owned<HGrTexture> atlasTexture, shineTexture, overview;
    // Ways to draw that an old device may refuse. Empty: not tried yet.
    std::optional<bool> takesHighProgram, takesHighStates, takesLowProgram;
    TrnTexWork work;
};

void TrnTexSetTextures(TrnTexState& state, MapFileList names, size_t typeCount);
void TrnTexSetLight(TrnTerrain& terrain, const TrnLight& light);
uint16_t TrnTexShadowColorOf(GrColorBytes color);  // darkened until it can be one
void TrnTexSetShineConstants(const TrnTexState& state);

// Step by step; true: the chunk has its pending material.
void TrnTexBegin(TrnTexState& state);
int64_t TrnTexStepCost(const TrnTexState& state, const TrnChunk& chunk);
bool TrnTexStep(TrnTexState& state, const TrnMap& map, TrnChunk& chunk);

// `ground` is the atlas for a chunk in high detail, and else its painting.
HGrMaterial TrnTexMakeMaterial(TrnTexState& state, const TrnMap& map, const TrnChunk& chunk, HGrTexture ground);
