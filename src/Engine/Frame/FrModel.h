// Makes the flat models that frames show. The caller owns them.
#pragma once

#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"

constexpr uint32_t kFrMaterialFlags = kGrMaterialOnScreen;
constexpr uint32_t kFrStageClamps = kGrStageClampU | kGrStageClampV;  // the texture doesn't repeat
// For textures that fade with the model's alpha.
constexpr uint32_t kFrStageFades = kGrStageModulates | kGrStageAlphaFromTint;

// Texture coordinates run from 0 to 1, from the upper left.
HGrModel FrModelMakeQuad(const FrRect& rect, Vec2 textureStart, Vec2 textureEnd, HGrMaterial material);
HGrModel FrModelMakeTextured(const FrRect& rect, const FrPicture& picture, const ImgRect& source);
HGrModel FrModelMakeNinePatch(const FrRect& rect, const FrPicture& picture, const FrInsets& borders);
HGrModel FrModelMakeOutline(const FrRect& rect, GrArgb color, uint32_t pattern);
