// The textures and materials of a terrain. One chunk at a time gets a light texture (TrnTexLight.h) and, unless it is
// in high detail, a painting of its grounds (TrnTexBlend.h). Then it gets a material that shows both on this device
// (TrnMaterial.cpp).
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

// The textures of the chunk that is being worked on.
struct TrnTexWork {
    enum class Stage { kShadows, kLight, kEncodeLight, kBlend, kMips, kMaterial };
    Stage stage = Stage::kShadows;
    // Where the stage continues. `cellLevel` is the level of the cells' pictures (TrnTexFile.h) that are being painted.
    uint32_t row = 0, cellLevel = 0;
    RandomPm variants;  // chooses the cells' pictures
    TrnShadowImage shadows;
    TrnLightTexels texels;
    ImgPicture light, colors;
};

struct TrnTexState {
    TrnTextureMode mode = TrnTextureMode::kNormal;
    int32_t detail = 0;     // TrnPref::kDetail
    bool isBright = false;  // uses the materials that are twice as bright
    TrnLight light;
    TrnShine shine;
    std::u16string shineTextureName;
    TrnCubeMapSource cubeMapSource = nullptr;

    std::vector<TrnTexFileEntry> textures;
    std::vector<uint16_t> averageColors;
    TrnAtlas atlas;

    // Created when first needed: a terrain that only answers queries never touches the graphics layer.
    Owned<HGrTexture> atlasTexture, shineTexture, overview;
    // Whether the device accepts a shader program, or states without a program, for chunks in high and in low detail.
    // Empty: not tried yet.
    std::optional<bool> takesHighProgram, takesHighStates, takesLowProgram;
    TrnTexWork work;
};

void TrnTexSetTextures(TrnTexState& state, MapFileList names, size_t groundTypeCount);
void TrnTexSetLight(TrnTerrain& terrain, const TrnLight& light);
uint16_t TrnTexLimitShadowColor(GrColorBytes color);  // darkens colours that are too bright for a shadow
void TrnTexSetShineConstants(const TrnTexState& state);

// Make a chunk's textures step by step. TrnTexStepCost returns what the next step takes from the frame's TrnAllowance.
// TrnTexStep returns true when the chunk's pending material is ready.
void TrnTexBeginChunk(TrnTexState& state);
int64_t TrnTexStepCost(const TrnTexState& state, const TrnChunk& chunk);
bool TrnTexStep(TrnTexState& state, const TrnMap& map, TrnChunk& chunk);

// `ground` is the atlas for chunks in high detail, and the chunk's painting for others.
HGrMaterial TrnTexMakeMaterial(TrnTexState& state, const TrnMap& map, const TrnChunk& chunk, HGrTexture ground);
