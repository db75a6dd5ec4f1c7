// The level of detail. Each chunk selects boxes by distance and roughness. Then each leaf box is cut into just enough
// triangles to meet the finer boxes beside it without a crack. A cut may force another one on the far side of an edge:
// within the chunk that happens immediately, while a neighbouring chunk gets a request. Finally, each chunk writes the
// indices of its triangles.
#pragma once

#include <deque>

#include "Engine/Terrain/TrnChunk.h"

// The pending work, stage by stage. All of it is done before boxes are chosen again.
struct TrnLodWork {
    struct Request {
        TrnChunkPlace from;
        TrnSide side;
    };
    std::deque<TrnChunkPlace> decimations;
    std::deque<Request> requests;
    std::deque<TrnChunkPlace> emissions;
};

void TrnChunkComputeErrors(TrnChunk& chunk, const TrnMap& map);
void TrnChunkComputeSummits(TrnChunk& chunk, const TrnMap& map);

// Sets the chunk's detail and texture level. Returns what has to be rebuilt as a result.
enum class TrnNeed { kNothing, kRebuild, kTextures };
TrnNeed TrnChunkEvaluate(TrnChunk& chunk, const TrnMap& map, int32_t textureDetail, const Vec3& viewer);

using TrnBoxBits = std::bitset<kTrnSplittableBoxes>;
// Chooses which boxes to split. In high and full detail, these are all.
TrnBoxBits TrnChunkChooseSplits(const TrnChunk& chunk, const TrnMap& map, const Vec3& viewer);
// Splits exactly these boxes, and queues the chunks whose triangles change as a result.
void TrnChunkPredecimate(TrnChunk& chunk, const TrnBoxBits& boxes, const TrnChunkTable& table, TrnLodWork& work);

void TrnChunkDecimate(TrnChunk& chunk, const TrnChunkTable& table, TrnLodWork& work);
// Cuts the triangles of a chunk as its neighbour on one side has requested. Returns the chunk that was cut.
TrnChunk& TrnChunkApplyRequests(TrnLodWork::Request request, const TrnChunkTable& table, TrnLodWork& work);
std::vector<uint16_t> TrnChunkEmitIndices(const TrnChunk& chunk);
