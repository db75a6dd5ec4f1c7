#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/Model.h"

// Dyes the model's texture in `slot`, if the model has one there.
inline void AvAdjustModelColor(HModel model, uint32_t slot, const GrColorChange& change) {
    const ModelTextures textures = ModelGetTexture(model, slot);
    const Owned own(textures.own), mask(textures.mask);
    if (own) GrTextureAdjustColor(own, change);
}
