// The internals of the terrain. Its samples are in TrnMap.h. The chunks around the viewer (TrnChunk.h) choose their
// triangles (TrnLod.h), get textures (TrnTex.h) and become models (TrnGeometry.h), in steps that TrnUpdate.h schedules.
#pragma once

#include "Engine/Terrain/TrnChunk.h"
#include "Engine/Terrain/TrnTex.h"
#include "Engine/Terrain/TrnUpdate.h"

struct TrnTerrain {
    TrnTerrain(const MapParams& params, TrnSize cells);

    bool hasBasePlane;  // kTrnHasBasePlane
    bool showsOutlines = false;
    TrnMap map;
    TrnChunkTable chunks;
    TrnTexState tex;
    TrnUpdate update;
};

// Returns the number of cells, rounded up to whole chunks. So the terrain may reach beyond `rect` in the east and
// south.
TrnSize TrnComputeSize(const Vec4& rect);
