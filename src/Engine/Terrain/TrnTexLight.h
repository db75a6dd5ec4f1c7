// A chunk's light: the intensity of its samples, interpolated over the cells and darkened by the shadows. At texture
// level 0 a cell has 8 x 8 texels, at level 3 it has one.
#pragma once

#include "Engine/Image/Image.h"
#include "Engine/Terrain/TrnMap.h"

struct TrnLightTexels {
    explicit TrnLightTexels(uint32_t textureLevel = 0) : level(textureLevel), side(256 >> level), texels(side * side) {}
    uint8_t& At(uint32_t x, uint32_t y) { return texels[y * side + x]; }

    uint32_t level, side;
    std::vector<uint8_t> texels;
};

// Fills the rows of cells from `firstRow` up to `endRow`.
void TrnTexLightPass(TrnLightTexels& light, uint32_t firstRow, uint32_t endRow, const TrnMap& map, TrnChunkPlace place,
                     const TrnShadowImage& shadows);
// Makes a DXT5 picture with all levels. Its colour is that of the shadows, its alpha is 255 minus the light. Overwrites
// the texels.
ImgPicture TrnTexLightEncode(TrnLightTexels& light, uint16_t shadowColor);
