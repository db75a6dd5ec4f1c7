// Chunks as models. Ordinary ones keep their vertices while the level of detail exchanges their indices; those in high
// detail have four vertices for each cell, with the places of its grounds in the atlas.
#pragma once

#include "Engine/Terrain/TrnChunk.h"

struct TrnLodVertex {
    Vec3 position, normal;
    Vec2 coords;
};
struct TrnHighDetailVertex {
    Vec3 position, normal;
    std::array<Vec2, 3> layers;
    Vec2 coords;
};
struct TrnChunkVertices {  // one of the two is filled
    std::vector<TrnLodVertex> lod;
    std::vector<TrnHighDetailVertex> high;
};

void TrnFillVertices(TrnChunkVertices& vertices, const TrnChunk& chunk, const TrnTerrain& terrain);
void TrnBuildGeometry(TrnChunk& chunk, const TrnChunkVertices& vertices);  // as its pending one
void TrnChunkCommit(TrnChunk& chunk, const TrnTerrain& terrain);           // its model shows what is pending
