// Blends the grounds that meet in a cell. The lowest layer among the cell's corners covers the whole cell, and each
// higher layer covers the corners that have it. For distant chunks this is painted into one texture. Near chunks get
// the coordinates of the pictures in an atlas, and the device blends them.
#pragma once

#include "Base/rtl/Random.h"
#include "Engine/Terrain/TrnMap.h"
#include "Engine/Terrain/TrnTexFile.h"

struct TrnCellLayers {
    struct Layer {
        uint8_t type, corners;
    };
    // The lowest layer comes first; a fourth one is left out. The first layer covers the whole cell, so its `corners`
    // only select a picture.
    std::array<Layer, 3> layers;
    uint32_t count;
};
// Seeds the random choice of the cells' pictures. Visit the cells row by row, so that a chunk looks the same at every
// distance.
RandomPm TrnTexVariantSeed(TrnChunkPlace place);
TrnCellLayers TrnTexCellLayers(const TrnMap& map, uint32_t column, uint32_t row, RandomPm& variants);

using TrnTextureList = std::span<const TrnTexFileEntry>;  // a type without a texture uses the first one

// Painting distant chunks: DXT1 textures of 32 x 32 cells. `level` is filled with the cells' pictures of `cellLevel`.
void TrnTexBlendLoRows(uint8_t* level, uint32_t cellLevel, uint32_t firstRow, uint32_t endRow, const TrnMap& map,
                       TrnChunkPlace place, TrnTextureList textures, RandomPm& variants);
void TrnTexBlendLoMips(const ImgView& picture, uint32_t firstLevel);  // fills the levels from `firstLevel` on

struct TrnTexel {  // the channels of an RGB 565 colour
    uint8_t blue, green, red;
};
using TrnTexels = std::array<TrnTexel, 16>;         // row by row
uint64_t TrnTexEncodeBC1(const TrnTexels& texels);  // makes a DXT1 block; fast rather than accurate

// The atlas of ground textures: a blank slot, then one for each texture.
struct TrnAtlas {
    explicit TrnAtlas(size_t textureCount = 1);
    uint32_t textures, columns, rows;
};
ImgPicture TrnTexPaintAtlas(const TrnAtlas& atlas, TrnTextureList textures);
using TrnCellCoords = std::array<std::array<Vec2, 3>, 4>;  // by corner, then by picture
TrnCellCoords TrnTexBlendHiCell(const TrnAtlas& atlas, const TrnCellLayers& cell);
