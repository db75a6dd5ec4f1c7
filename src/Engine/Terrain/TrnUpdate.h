// Keeping up with the viewer. A window of chunks follows him; what it takes to build and refine them is done a little
// in every frame, and shown when a whole generation of tasks is finished, so that neighbours always fit.
#pragma once

#include "Engine/Terrain/TrnGeometry.h"
#include "Engine/Terrain/TrnLod.h"
#include "Engine/Terrain/TrnTasks.h"

// How much a frame may spend, in thousands.
constexpr int64_t kTrnUsualSpeed = 3, kTrnHurriedSpeed = 10, kTrnFlushSpeed = 5000;

struct TrnUpdate {
    Vec3 viewer = {-50000, 50000, 0};
    std::optional<std::array<int32_t, 2>> viewerCell;  // in half chunks
    uint32_t radius = 8;                               // in chunks
    GridRect window;

    TrnTaskLists tasks;
    uint32_t generation = 0;          // the newest
    std::optional<uint32_t> running;  // the one that has begun
    bool needsEvaluation = false;     // of all chunks, when the next one begins
    TrnLodWork lod;
    TrnChunkVertices vertices;           // between the two stages of a build
    std::vector<TrnChunkPlace> commits;  // the chunks that have something to show

    int64_t speed = kTrnUsualSpeed;  // what the viewer's last move asks for
    int64_t mode = kTrnUsualSpeed;   // what the game allows anyway
    bool keepsSpeed = false;         // no frame has used it yet
    bool isPaused = false;
};

void TrnSetRadius(TrnUpdate& update, float distance);

// For all chunks of the window.
void TrnUpdateRebuild(TrnTerrain& terrain);
void TrnUpdateRefresh(TrnTerrain& terrain, bool hasNewLight);  // their textures

// The chunk with the triangles that it is drawn with; null: it lies outside the window. Works even in a pause.
const TrnChunk* TrnUpdateFlushChunk(TrnTerrain& terrain, TrnChunkPlace place);
