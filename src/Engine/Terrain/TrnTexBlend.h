// Where grounds meet. The lowest layer among a cell's corners covers it, and each higher one lies over that in the
// shape of its corners. For far chunks this is painted into one texture; near ones get the places of the pictures in an
// atlas, and the device lays them over each other.
#pragma once

#include "Base/rtl/Random.h"
#include "Engine/Terrain/TrnMap.h"
#include "Engine/Terrain/TrnTexFile.h"

struct TrnCellLayers {
    struct Layer {
        uint8_t type, corners;
    };
    std::array<Layer, 3> layers;  // a fourth is left out. The corners of the first only choose its picture
    uint32_t count;
};
// Cells take their turns row by row, so that a chunk has the same pictures at every distance.
RandomPm TrnTexVariantSeed(TrnChunkPlace place);
TrnCellLayers TrnTexCellLayers(const TrnMap& map, uint32_t column, uint32_t row, RandomPm& variants);

using TrnTextureList = std::span<const TrnTexFileEntry>;  // a type without one has the first

// Painting, into DXT1 with 32 x 32 cells. A level shows the cells' pictures of `cellLevel`.
void TrnTexBlendLoRows(uint8_t* level, uint32_t cellLevel, uint32_t firstRow, uint32_t endRow, const TrnMap& map,
                       TrnChunkPlace place, TrnTextureList textures, RandomPm& variants);
void TrnTexBlendLoMips(const ImgView& picture, uint32_t firstLevel);

struct TrnTexel {  // of RGB 565
    uint8_t blue, green, red;
};
using TrnTexels = std::array<TrnTexel, 16>;         // row by row
uint64_t TrnTexEncodeBC1(const TrnTexels& texels);  // quick, not best

// The atlas: a blank slot, then one for each texture.
struct TrnAtlas {
    explicit TrnAtlas(size_t textureCount = 1);
    uint32_t textures, columns, rows;
};
ImgPicture TrnTexBlendHiPaint(const TrnAtlas& atlas, TrnTextureList textures);
using TrnCellCoords = std::array<std::array<Vec2, 3>, 4>;  // for each corner, of three pictures
TrnCellCoords TrnTexBlendHiCell(const TrnAtlas& atlas, const TrnCellLayers& cell);
