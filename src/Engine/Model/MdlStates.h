// Materials that say themselves what the device does in each pass: those drawn by a shader of the program, where there
// are shaders, and those of models that let light through. Null: it can't be made so.
#pragma once

#include <vector>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"

constexpr uint32_t kMdlStageIsLit = kGrStageModulates | kGrStageColorFromLight;
inline bool MdlIsLit(const GrMaterialStage& stage) { return (stage.flags & kMdlStageIsLit) == kMdlStageIsLit; }

using MdlStages = std::vector<GrMaterialStage>;
HGrMaterial MdlMakeSpecial(const MdlStages& stages, uint32_t flags, uint32_t sortOrder, bool isColored);
HGrMaterial MdlMakeTranslucent(MdlStages stages, uint32_t flags, uint32_t sortOrder, bool isSpecial);
