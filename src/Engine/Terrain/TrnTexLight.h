// A chunk's light: the samples' intensity spread over the cells, less the shadows. At texture level 0 a cell has 8 x 8
// texels, at level 3 one.
#pragma once

#include "Engine/Image/Image.h"
#include "Engine/Terrain/TrnMap.h"

struct TrnLightTexels {
    explicit TrnLightTexels(uint32_t textureLevel = 0) : level(textureLevel), side(256 >> level), texels(side * side) {}
    uint8_t& At(uint32_t x, uint32_t y) { return texels[y * side + x]; }

    uint32_t level, side;
    std::vector<uint8_t> texels;
};

// Fills some rows of cells.
void TrnTexLightPass(TrnLightTexels& light, uint32_t firstRow, uint32_t endRow, const TrnMap& map, TrnChunkPlace place,
                     const TrnShadowImage& shadows);
// DXT5 with all levels, in the shadows' colour; its alpha is 255 minus the light. It uses the texels up.
ImgPicture TrnTexLightEncode(TrnLightTexels& light, uint16_t shadowColor);
