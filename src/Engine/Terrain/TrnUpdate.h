// Keeps a window of chunks around the viewer. Building and refining them is spread over the frames. The results are
// shown when a whole generation of tasks is finished, so that neighbouring chunks always fit together.
#pragma once

#include "Engine/Terrain/TrnGeometry.h"
#include "Engine/Terrain/TrnLod.h"
#include "Engine/Terrain/TrnTasks.h"

// How much work a frame may do, in thousands of TrnAllowance's units.
constexpr int64_t kTrnUsualBudget = 3, kTrnHurriedBudget = 10, kTrnFlushBudget = 5000;

struct TrnUpdate {
    Vec3 viewer = {-50000, 50000, 0};                       // anywhere, until the first frame
    std::optional<std::array<int32_t, 2>> viewerHalfChunk;  // column and row, in half chunks
    uint32_t radius = 8;                                    // in chunks
    GridRect window;

    TrnTaskLists tasks;
    uint32_t generation = 0;                    // the newest generation of tasks
    std::optional<uint32_t> runningGeneration;  // the one that is being worked on
    bool needsEvaluation = false;               // all chunks are evaluated when the next generation begins
    TrnLodWork lod;
    TrnChunkVertices vertices;           // kept from the first stage of a build to the second
    std::vector<TrnChunkPlace> commits;  // the chunks that have something new to show

    int64_t frameBudget = kTrnUsualBudget;  // what the viewer's last move calls for
    int64_t leastBudget = kTrnUsualBudget;  // chosen by the game
    bool isBudgetUnused = false;            // no frame has used `frameBudget` yet, so it mustn't be lowered
    bool isPaused = false;
};

void TrnSetRadius(TrnUpdate& update, float distance);

// Rebuild all chunks of the window, or only their textures.
void TrnUpdateRebuild(TrnTerrain& terrain);
enum class TrnRefresh { kTextures, kLightAndTextures };
void TrnUpdateRefresh(TrnTerrain& terrain, TrnRefresh refresh);

// Returns a chunk that has triangles, after doing the work for them if necessary, even while updates are paused. Null:
// it lies outside the window.
const TrnChunk* TrnUpdateFlushChunk(TrnTerrain& terrain, TrnChunkPlace place);
