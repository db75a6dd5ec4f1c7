// The flat models that frames show. Who calls these owns the model.
#pragma once

#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"

constexpr uint32_t kFrMaterialFlags = kGrMaterialOnScreen;
constexpr uint32_t kFrStageClamps = kGrStageClampU | kGrStageClampV;           // the texture doesn't repeat
constexpr uint32_t kFrStageFades = kGrStageModulates | kGrStageAlphaFromTint;  // with the model's alpha

// Texture places count from the upper left, in fractions.
HGrModel FrModelMakeQuad(const FrRect& rect, Vec2 textureStart, Vec2 textureEnd, HGrMaterial material);
HGrModel FrModelMakeTextured(const FrRect& rect, const FrPicture& picture, const ImgRect& source);
HGrModel FrModelMakeNinePatch(const FrRect& rect, const FrPicture& picture, const FrInsets& borders);
HGrModel FrModelMakeOutline(const FrRect& rect, GrArgb color, uint32_t pattern);
