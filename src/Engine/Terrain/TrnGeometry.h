// Turns chunks into models. Ordinary chunks keep their vertices, and the level of detail only replaces their indices.
// Chunks in high detail have four vertices for each cell, with the coordinates of the cell's ground textures in the
// atlas.
#pragma once

#include "Engine/Terrain/TrnChunk.h"

struct TrnLodVertex {
    Vec3 position, normal;
    Vec2 coords;  // in a texture that covers the chunk
};
struct TrnHighDetailVertex {
    Vec3 position, normal;
    std::array<Vec2, 3> layers;
    Vec2 coords;  // in a texture that covers the chunk
};
struct TrnChunkVertices {  // only one of the lists is filled
    std::vector<TrnLodVertex> lod;
    std::vector<TrnHighDetailVertex> high;
};

void TrnFillVertices(TrnChunkVertices& vertices, const TrnChunk& chunk, const TrnTerrain& terrain);
void TrnBuildGeometry(TrnChunk& chunk, const TrnChunkVertices& vertices);  // into pendingGeometry
void TrnChunkCommit(TrnChunk& chunk, const TrnTerrain& terrain);  // shows the pending geometry, material and indices
