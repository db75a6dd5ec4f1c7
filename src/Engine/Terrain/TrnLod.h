// The level of detail. Each chunk selects boxes by its distance and its roughness. Then every leaf box is cut into just
// enough triangles to meet the finer boxes beside it without a crack. A cut may force another one across a side: inside
// the chunk that is made at once, and a neighbour gets a request. At last each chunk writes its triangles down.
#pragma once

#include <deque>

#include "Engine/Terrain/TrnChunk.h"

// What is left to do, stage by stage. All of it is done before the next selection is made.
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

// Sets its detail and its texture level, and tells what must be made anew for them.
enum class TrnNeed { kNothing, kRebuild, kTextures };
TrnNeed TrnChunkEvaluate(TrnChunk& chunk, const TrnMap& map, int32_t textureDetail, const Vec3& viewer);

using TrnBoxBits = std::bitset<kTrnSplittableBoxes>;
TrnBoxBits TrnChunkSelect(const TrnChunk& chunk, const TrnMap& map, const Vec3& viewer);
// Takes the selection, and lists the chunks whose triangles it changes.
void TrnChunkPredecimate(TrnChunk& chunk, const TrnBoxBits& boxes, const TrnChunkTable& table, TrnLodWork& work);

void TrnChunkDecimate(TrnChunk& chunk, const TrnChunkTable& table, TrnLodWork& work);
TrnChunk& TrnChunkApplyRequests(TrnLodWork::Request request, const TrnChunkTable& table, TrnLodWork& work);  // to whom
std::vector<uint16_t> TrnChunkEmitIndices(const TrnChunk& chunk);
