// Makes materials that list the device's texture stages for each pass. MdlMakeSpecial uses one of the program's
// shaders, if the device has shaders. MdlMakeTranslucent makes the material translucent. Both functions return null if
// they can't draw the stages.
#pragma once

#include <vector>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"

constexpr uint32_t kMdlStageIsLit = kGrStageModulates | kGrStageColorFromLight;
inline bool MdlIsLit(const GrMaterialStage& stage) { return (stage.flags & kMdlStageIsLit) == kMdlStageIsLit; }

using MdlStages = std::vector<GrMaterialStage>;
// With `isColored`, the model's colour tints the texture of the last stage.
HGrMaterial MdlMakeSpecial(const MdlStages& stages, uint32_t flags, uint32_t sortOrder, bool isColored);
HGrMaterial MdlMakeTranslucent(MdlStages stages, uint32_t flags, uint32_t sortOrder, bool isSpecial);
