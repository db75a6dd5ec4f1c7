// Materials that list the device's texture stages for each pass: layered ones, which use one of the program's shaders
// where the device has them, and translucent ones. Both functions return null if the stages can't be drawn in this way.
#pragma once

#include <vector>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"

constexpr uint32_t kMdlStageIsLit = kGrStageModulates | kGrStageColorFromLight;
inline bool MdlIsLit(const GrMaterialStage& stage) { return (stage.flags & kMdlStageIsLit) == kMdlStageIsLit; }

// A blend code that GrBlend doesn't name: replaces only where the alpha is high.
constexpr uint32_t kMdlReplaceWhereAlphaHigh = 1;

using MdlStages = std::vector<GrMaterialStage>;
// With `takesModelColor`, the model's colour tints the last stage. With `isLayered`, a layered material is tried first.
HGrMaterial MdlMakeLayered(const MdlStages& stages, uint32_t flags, uint32_t sortOrder, bool takesModelColor = false);
HGrMaterial MdlMakeTranslucent(MdlStages stages, uint32_t flags, uint32_t sortOrder, bool isLayered);
