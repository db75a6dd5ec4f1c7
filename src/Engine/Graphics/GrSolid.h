// Textures and materials of a single colour.
#pragma once

#include "Engine/Graphics/GrTypes.h"

HGrTexture GrTextureCreateSolid(GrArgb color);
HGrTexture GrTextureCreateSolidEx(GrArgb color, uint32_t textureFlags);
// What lies below shows through where the colour isn't opaque.
HGrMaterial GrMaterialCreateFromColor(GrArgb color, uint32_t materialFlags = 0, uint32_t textureFlags = 0);
