#include "Base/rtl/Assign.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

constexpr uint32_t kLeastRadius = 3, kWidestRadius = 12;
constexpr float kHalfChunk = kTrnChunkSize / 2;

uint32_t s_radiusMultiplier = 1;

// Queuing tasks.

void QueueOnce(TrnUpdate& update, TrnTaskKind kind, const TrnTask& task, bool& isQueued) {
    if (!std::exchange(isQueued, true)) update.tasks.Queue(kind, task);
}

// Queues all three tasks, even if older ones are waiting: those may run before the chunk is rebuilt.
void QueueBuild(TrnUpdate& update, TrnChunk& chunk, uint32_t generation) {
    for (TrnTaskKind kind : {TrnTaskKind::kBuild, TrnTaskKind::kPredecimate, TrnTaskKind::kTexture})
        update.tasks.Queue(kind, {generation, chunk.place});
    chunk.isBuildQueued = chunk.isPredecimateQueued = chunk.isTextureQueued = true;
}

void QueueCommit(TrnUpdate& update, TrnChunk& chunk) {
    if (!std::exchange(chunk.isCommitQueued, true)) update.commits.push_back(chunk.place);
}

void QueueEmission(TrnUpdate& update, TrnChunk& chunk) {
    if (!std::exchange(chunk.isEmissionQueued, true)) update.lod.emissions.push_back(chunk.place);
    QueueCommit(update, chunk);
}

template <class Visit>
void ForEachBuilt(TrnTerrain& terrain, Visit visit) {
    terrain.update.window.ForEach([&](uint32_t column, uint32_t row) {
        if (TrnChunk* chunk = terrain.chunks.FindBuilt({column, row})) visit(*chunk);
    });
}

// Queues what the chunks need at their new distances. The tasks belong to the generation that is about to begin,
// because all tasks of that generation use the new detail.
void TrnReevaluate(TrnTerrain& terrain, uint32_t generation) {
    TrnUpdate& update = terrain.update;
    bool hasChunks = false;
    ForEachBuilt(terrain, [&](TrnChunk& chunk) {
        const TrnTask task = {generation, chunk.place};
        const TrnNeed need = TrnChunkEvaluate(chunk, terrain.map, terrain.tex.detail, update.viewer);
        if (need == TrnNeed::kRebuild && !chunk.isBuildQueued) QueueBuild(update, chunk, generation);
        if (need == TrnNeed::kTextures) QueueOnce(update, TrnTaskKind::kTexture, task, chunk.isTextureQueued);
        QueueOnce(update, TrnTaskKind::kPredecimate, task, chunk.isPredecimateQueued);
        hasChunks = true;
    });
    if (hasChunks) update.tasks.Queue(TrnTaskKind::kDecimate, {generation});
}

// Steps. Each works on the first task of its kind. A task counts as queued only until it begins: what changes after
// that needs another task.

enum class Step { kOverBudget, kUnfinished, kDone };

Step TrnStepBuild(TrnTerrain& terrain, TrnTask& task, TrnAllowance& allowance) {
    TrnUpdate& update = terrain.update;
    TrnChunk& chunk = *terrain.chunks.Find(task.place);
    const bool isHigh = chunk.detail == TrnDetail::kHigh;
    if (task.stage == 0) {
        if (!allowance.Pay(isHigh ? 1000 : 120)) return Step::kOverBudget;
        if (!std::exchange(chunk.isBuilt, true))  // TrnReevaluate has left it out until now
            TrnChunkEvaluate(chunk, terrain.map, terrain.tex.detail, update.viewer);
        TrnFillVertices(update.vertices, chunk, terrain);
        chunk.isBuildQueued = false;
        ++task.stage;
        return Step::kUnfinished;
    }
    if (!allowance.Pay((chunk.isMeasured ? 100 : 970) + (isHigh ? 30 : 0))) return Step::kOverBudget;
    if (!std::exchange(chunk.isMeasured, true)) {
        TrnChunkComputeErrors(chunk, terrain.map);
        TrnChunkComputeSummits(chunk, terrain.map);
    }
    TrnBuildGeometry(chunk, update.vertices);
    chunk.needsIndices = true;
    QueueCommit(update, chunk);
    return Step::kDone;
}

Step TrnStepPredecimate(TrnTerrain& terrain, TrnTask& task, TrnAllowance& allowance) {
    if (!allowance.Pay(45)) return Step::kOverBudget;
    TrnChunk& chunk = *terrain.chunks.Find(task.place);
    chunk.isPredecimateQueued = false;
    TrnChunkPredecimate(chunk, TrnChunkChooseSplits(chunk, terrain.map, terrain.update.viewer), terrain.chunks,
                        terrain.update.lod);
    return Step::kDone;
}

// Processes one entry of the first list that isn't empty.
Step TrnStepDecimate(TrnTerrain& terrain, TrnTask&, TrnAllowance& allowance) {
    TrnLodWork& work = terrain.update.lod;
    if (!work.decimations.empty()) {
        TrnChunk& chunk = *terrain.chunks.Find(work.decimations.front());
        const uint32_t costOfLeaves = chunk.splits.LeafCount() * 1433 / 1024;  // about 1.4 for each
        if (!allowance.Pay(std::min(200 + costOfLeaves, 1000u))) return Step::kOverBudget;
        work.decimations.pop_front();
        TrnChunkDecimate(chunk, terrain.chunks, work);
        QueueEmission(terrain.update, chunk);
    } else if (!work.requests.empty()) {
        if (!allowance.Pay(5)) return Step::kOverBudget;
        QueueEmission(terrain.update, TrnChunkApplyRequests(work.requests.front(), terrain.chunks, work));
        work.requests.pop_front();
    } else if (!work.emissions.empty()) {
        TrnChunk& chunk = *terrain.chunks.Find(work.emissions.front());
        if (!allowance.Pay(std::min(100 + chunk.splits.LeafCount(), 1000u))) return Step::kOverBudget;
        work.emissions.pop_front();
        chunk.isEmissionQueued = false;
        const bool hasOwnIndices = chunk.detail == TrnDetail::kHigh;  // from TrnBuildGeometry
        if (!hasOwnIndices) chunk.pendingIndices = TrnChunkEmitIndices(chunk);
    } else {
        return Step::kDone;
    }
    return Step::kUnfinished;
}

Step TrnStepLight(TrnTerrain& terrain, TrnTask& task, TrnAllowance& allowance) {
    if (!allowance.Pay(1000)) return Step::kOverBudget;
    TrnTexIntensityGrid(terrain.map.heights, task.place.Samples(), TrnLightDirection(terrain.tex.light.elevation),
                        terrain.map.intensity);
    return Step::kDone;
}

Step TrnStepTexture(TrnTerrain& terrain, TrnTask& task, TrnAllowance& allowance) {
    TrnChunk& chunk = *terrain.chunks.Find(task.place);
    if (task.stage == 0) {
        task.stage = 1;
        chunk.isTextureQueued = false;
        TrnTexBeginChunk(terrain.tex);
    }
    if (!allowance.Pay(TrnTexStepCost(terrain.tex, chunk))) return Step::kOverBudget;
    if (!TrnTexStep(terrain.tex, terrain.map, chunk)) return Step::kUnfinished;
    QueueCommit(terrain.update, chunk);
    return Step::kDone;
}

bool RunStep(TrnTerrain& terrain, TrnAllowance& allowance) {
    constexpr std::array kSteps = {TrnStepBuild, TrnStepPredecimate, TrnStepDecimate, TrnStepLight, TrnStepTexture};
    TrnTaskLists& tasks = terrain.update.tasks;
    const TrnTaskKind kind = tasks.Current();
    const Step step = kSteps[size_t(kind)](terrain, tasks.Head(kind), allowance);
    if (step == Step::kDone) tasks.RetireHead(kind);
    return step != Step::kOverBudget;
}

// Makes sure that there is a step to run: when a generation is finished, shows its results and begins the next. Returns
// false if nothing is left to do.
bool PrepareNextStep(TrnTerrain& terrain) {
    TrnUpdate& update = terrain.update;
    const TrnTaskKind kind = update.tasks.Current();
    uint32_t next = 0;
    if (kind == TrnTaskKind::kNone) {
        update.generation = 0;  // without any tasks, the generations are counted from 0 again
    } else {
        next = update.tasks.Head(kind).generation;
        if (update.runningGeneration == next) return true;
    }

    for (TrnChunkPlace place : update.commits) TrnChunkCommit(*terrain.chunks.Find(place), terrain);
    update.commits.clear();
    if (std::exchange(update.needsEvaluation, false)) TrnReevaluate(terrain, next);
    update.runningGeneration = update.tasks.IsEmpty() ? std::nullopt : std::optional(next);
    return update.runningGeneration.has_value();
}

void TrnUpdateRun(TrnTerrain& terrain, int64_t frameBudget) {
    // After a jump, only one run has a larger budget. After a hurry, the budget falls by 1 in each run.
    int64_t& nextBudget = terrain.update.frameBudget;
    nextBudget = nextBudget == kTrnFlushBudget ? kTrnUsualBudget : std::max(nextBudget - 1, kTrnUsualBudget);
    TrnAllowance allowance = {1000 * frameBudget};
    while (PrepareNextStep(terrain) && RunStep(terrain, allowance)) {
    }
}

// Moving the window of chunks.

void ReleaseOutside(TrnTerrain& terrain, const GridRect& kept) {
    TrnUpdate& update = terrain.update;
    // Finishes all requests before any chunk is released, because each request concerns two chunks.
    TrnAllowance unlimited = {INT64_MAX};
    while (update.runningGeneration && !update.tasks.IsEmpty()) {
        const TrnTaskKind kind = update.tasks.Current();
        if (kind != TrnTaskKind::kDecimate || update.tasks.Head(kind).generation != update.runningGeneration) break;
        RunStep(terrain, unlimited);
    }
    auto leaves = [&](TrnChunkPlace place) { return !kept.Contains(place.column, place.row); };
    update.tasks.KeepChunks(kept);
    std::erase_if(update.lod.decimations, leaves);  // `requests` and `emissions` are empty outside of kDecimate
    std::erase_if(update.commits, leaves);
    update.window.ForEach([&](uint32_t column, uint32_t row) {
        if (leaves({column, row})) terrain.chunks.Release({column, row});
    });
}

void BuildWindow(TrnTerrain& terrain, const GridRect& except) {
    TrnUpdate& update = terrain.update;
    bool isAnyQueued = false;
    update.window.ForEach([&](uint32_t column, uint32_t row) {
        TrnChunk& chunk = terrain.chunks.GetOrCreate({column, row});
        if (except.Contains(column, row) || chunk.isBuildQueued) return;
        QueueBuild(update, chunk, update.generation);
        isAnyQueued = true;
    });
    if (isAnyQueued) update.tasks.Queue(TrnTaskKind::kDecimate, {update.generation});
}

void TrnUpdateWindow(TrnTerrain& terrain, int32_t column, int32_t row) {
    TrnUpdate& update = terrain.update;
    const auto radius = int32_t(std::min(update.radius * s_radiusMultiplier, kWidestRadius));
    auto limit = [](int32_t edge, uint32_t count) { return uint32_t(std::clamp(edge, 0, int32_t(count))); };
    const auto [columns, rows] = terrain.map.chunks;
    GridRect window = {limit(column - radius, columns), limit(row - radius, rows), limit(column + radius + 1, columns),
                       limit(row + radius + 1, rows)};
    if (window.IsEmpty()) window = {};  // so that all empty windows are equal
    if (window == update.window) return;
    ReleaseOutside(terrain, window);
    const GridRect before = std::exchange(update.window, window);
    BuildWindow(terrain, before);
}

// Following the viewer.

int32_t HalfChunkOf(float distance) {
    constexpr float kFarAway = 1'000'000;  // limits the result, and replaces a NaN
    return MathFloorInt(std::min(kFarAway, std::max(distance / kHalfChunk, -kFarAway)));
}

// Whether one of the four chunks nearest to the viewer should show high detail, but doesn't yet.
bool IsDetailMissing(const TrnTerrain& terrain, int32_t halfColumn, int32_t halfRow) {
    for (int32_t row : {(halfRow - 1) >> 1, (halfRow + 1) >> 1})
        for (int32_t column : {(halfColumn - 1) >> 1, (halfColumn + 1) >> 1})
            if (const TrnChunk* chunk = terrain.chunks.Find({uint32_t(column), uint32_t(row)}))
                if (chunk->detail == TrnDetail::kHigh && !chunk->showsHighDetail) return true;
    return false;
}

void TrnUpdateViewer(TrnTerrain& terrain, const Vec3& eye, bool run) {
    TrnUpdate& update = terrain.update;
    const Vec2 offset = terrain.map.OffsetFromNorthWest({eye.x, eye.y}),
               move = {eye.x - update.viewer.x, eye.y - update.viewer.y};
    const std::array halfChunk = {HalfChunkOf(offset.x), HalfChunkOf(offset.y)};
    const bool hasJumped = !update.viewerHalfChunk || Vec2Dot(move, move) > kHalfChunk * kHalfChunk;
    const int64_t frameBudget = hasJumped                                              ? kTrnFlushBudget
                                : IsDetailMissing(terrain, halfChunk[0], halfChunk[1]) ? kTrnHurriedBudget
                                                                                       : kTrnUsualBudget;
    update.frameBudget = update.isBudgetUnused ? std::max(update.frameBudget, frameBudget) : frameBudget;
    update.isBudgetUnused = !run;
    update.viewer = eye;

    if (!Assign(update.viewerHalfChunk, halfChunk)) return;
    ++update.generation;
    update.needsEvaluation = true;
    TrnUpdateWindow(terrain, halfChunk[0] >> 1, halfChunk[1] >> 1);
}

}  // namespace

void TrnUpdateFrame(TrnTerrain& terrain, const Vec3& eye, const Vec3&, bool run) {
    TrnUpdate& update = terrain.update;
    TrnUpdateViewer(terrain, eye, run);
    TrnTexSetShineConstants(terrain.tex);
    if (run && !update.isPaused) TrnUpdateRun(terrain, std::max(update.leastBudget, update.frameBudget));
}

void TrnUpdateFlush(TrnTerrain& terrain) {
    while (!terrain.update.isPaused && !terrain.update.tasks.IsEmpty()) TrnUpdateRun(terrain, kTrnFlushBudget);
}

const TrnChunk* TrnUpdateFlushChunk(TrnTerrain& terrain, TrnChunkPlace place) {
    const TrnChunk* chunk = terrain.chunks.Find(place);
    if (!chunk) return nullptr;
    // After a jump, the next frame will do all pending work. Doing it now gives the ground as it will be drawn then.
    const bool hasJumped = terrain.update.frameBudget == kTrnFlushBudget;
    if (hasJumped) TrnUpdateRun(terrain, kTrnFlushBudget);
    while (!chunk->wasDecimated) TrnUpdateRun(terrain, kTrnUsualBudget);
    return chunk;
}

void TrnUpdateRebuild(TrnTerrain& terrain) {
    ++terrain.update.generation;
    terrain.update.needsEvaluation = true;
    BuildWindow(terrain, {});
}

void TrnUpdateRefresh(TrnTerrain& terrain, TrnRefresh refresh) {
    TrnUpdate& update = terrain.update;
    ++update.generation;
    ForEachBuilt(terrain, [&](TrnChunk& chunk) {
        const TrnTask task = {update.generation, chunk.place};
        if (refresh == TrnRefresh::kLightAndTextures) {
            update.tasks.Queue(TrnTaskKind::kLight, task);
            // Queues the texture again, even if it is queued already: that task would run before the light is ready.
            chunk.isTextureQueued = false;
        }
        QueueOnce(update, TrnTaskKind::kTexture, task, chunk.isTextureQueued);
    });
}

void TrnSetUpdateBudget(TrnTerrain& terrain, TrnBudget budget) {
    // All are far above kTrnUsualBudget, so a frame does nearly all the work that is waiting.
    constexpr std::array<int64_t, 3> kBudgets = {3000, 5000, 5'000'000};  // by TrnBudget
    EdCheck(size_t(budget) < kBudgets.size());
    terrain.update.leastBudget = kBudgets[size_t(budget)];
}

void TrnSetUpdateEnabled(TrnTerrain& terrain, bool isOn) { terrain.update.isPaused = !isOn; }

void TrnSetRadius(TrnUpdate& update, float distance) {
    update.radius = std::max(MathRoundUInt(distance / kTrnChunkSize), kLeastRadius);
}

void TrnSetRadiusMultiplier(uint32_t multiplier) { s_radiusMultiplier = std::max(multiplier, 1u); }
