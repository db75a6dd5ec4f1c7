#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/Model.h"

// Dyes one of a model's textures, if the model has it.
inline void AvAdjustModelColor(HModel model, uint32_t textureSlot, const GrColorChange& change) {
    const ModelTextures textures = ModelGetTexture(model, textureSlot);
    const Owned own(textures.own), mask(textures.mask);  // `mask` only has to be closed
    if (own) GrTextureAdjustColor(own, change);
}
