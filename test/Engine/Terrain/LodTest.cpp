// The level of detail, and the work that adjusts it while the viewer moves.

#include <gtest/gtest.h>

#include <map>

#include "Base/rtl/Crc.h"
#include "sample/pack/Noise.h"
#include "test/Engine/Terrain/TerrainStage.h"

namespace {

TrnBoxBits Boxes(std::initializer_list<uint32_t> split) {
    TrnBoxBits boxes;
    for (uint32_t box : split) boxes.set(box);
    return boxes;
}

// Chunks whose boxes the test chooses.
struct Chunks {
    explicit Chunks(TrnSize size) : table(size) {
        GridRect{0, 0, size.columns, size.rows}.ForEach([&](uint32_t x, uint32_t y) {
            table.GetOrCreate({x, y}).isBuilt = true;
        });
    }
    void Select(TrnChunkPlace place, const TrnBoxBits& boxes) {
        TrnChunkPredecimate(*table.Find(place), boxes, table, work);
    }
    void Settle() {
        for (; !work.decimations.empty(); work.decimations.pop_front())
            TrnChunkDecimate(*table.Find(work.decimations.front()), table, work);
        for (; !work.requests.empty(); work.requests.pop_front())
            TrnChunkApplyRequests(work.requests.front(), table, work);
    }
    std::vector<uint16_t> Indices(TrnChunkPlace place) {
        Settle();
        return TrnChunkEmitIndices(*table.Find(place));
    }

    TrnChunkTable table;
    TrnLodWork work;
};

// Counts the edges inside the window that no other triangle has in the opposite direction.
size_t CountCracks(const TrnChunkTable& table, const GridRect& window) {
    std::map<std::array<uint32_t, 4>, int> open;
    window.ForEach([&](uint32_t column, uint32_t row) {
        const std::vector<uint16_t> indices = TrnChunkEmitIndices(*table.Find({column, row}));
        for (size_t i = 0; i < indices.size(); ++i) {
            const TrnVertex a = g_trnTables.vertices[indices[i]],
                            b = g_trnTables.vertices[indices[i - i % 3 + (i + 1) % 3]];
            const uint32_t ax = 32 * column + a.x, ay = 32 * row + a.y, bx = 32 * column + b.x, by = 32 * row + b.y;
            if (ax == bx && (ax == 32 * window.column || ax == 32 * window.endColumn)) continue;
            if (ay == by && (ay == 32 * window.row || ay == 32 * window.endRow)) continue;
            if (!open.erase({bx, by, ax, ay})) ++open[{ax, ay, bx, by}];
        }
    });
    return open.size();
}

float Hills(uint32_t column, uint32_t row) { return -900 * NoiseWaves({float(column) / 30, float(row) / 30}, 1, 5); }

TEST(TerrainLod, BoxesBecomeTheKnownTriangles) {
    auto indicesOf = [](const TrnBoxBits& boxes) {
        Chunks chunks({1, 1});
        chunks.Select({0, 0}, boxes);
        return chunks.Indices({0, 0});
    };
    auto summary = [](const std::vector<uint16_t>& indices) {
        return std::tuple(indices.size(), std::ranges::max(indices) + 1,
                          CrcCompute(0, indices.data(), 2 * indices.size()));
    };
    EXPECT_EQ(indicesOf({}), (std::vector<uint16_t>{1, 2, 0, 3, 0, 2}));
    EXPECT_EQ(indicesOf(Boxes({0})),
              (std::vector<uint16_t>{1, 6, 5, 4, 5, 6, 6, 2, 4, 7, 4, 2, 4, 7, 8, 3, 8, 7, 5, 4, 0, 8, 0, 4}));
    EXPECT_EQ(summary(indicesOf(Boxes({0, 1}))), std::tuple(60, 18, 0xF3F3C1FE));
    EXPECT_EQ(summary(indicesOf(Boxes({0, 1, 5, 21, 85}))), std::tuple(168, 683, 0x815ACB4B));

    Chunks pair({2, 1});
    pair.Select({0, 0}, TrnBoxBits().set());
    pair.Select({1, 0}, {});
    EXPECT_EQ(summary(pair.Indices({0, 0})), std::tuple(6144, 1089, 0x111B49BE));
    EXPECT_EQ(summary(pair.Indices({1, 0})), std::tuple(375, 681, 0xB8E1DA81));
}

TEST(TerrainLod, NoChangeOfBoxesOpensACrack) {
    Chunks chunks({3, 3});
    RandomPm random;
    RandomSeed(random, 5);
    for (int round = 0; round < 150; ++round) {
        for (uint32_t changes = RandomNextRange(random, 1, 3); changes-- > 0;) {
            TrnBoxBits boxes;
            for (uint32_t paths = RandomNextRange(random, 0, 6); paths-- > 0;)
                for (uint32_t box = RandomNextRange(random, 0, kTrnSplittableBoxes - 1); !boxes[box];
                     box = box ? TrnBoxParent(box) : 0)
                    boxes.set(box);
            chunks.Select({RandomNextRange(random, 0, 2), RandomNextRange(random, 0, 2)}, boxes);
        }
        chunks.Settle();
        ASSERT_EQ(CountCracks(chunks.table, {0, 0, 3, 3}), 0u) << round;
    }
}

TEST(TerrainLod, ASpikeSplitsTheBoxesAroundIt) {
    const TrnTerrainPtr terrain =
        MakeTerrain(1, 1, [](uint32_t x, uint32_t y) { return x == 5 && y == 6 ? -90.0f : 0; });
    TrnChunk chunk = {};
    TrnChunkComputeErrors(chunk, terrain->map);
    std::vector<int> errors;
    for (uint32_t box : {0, 1, 5, 24, 97, 99}) errors.push_back(chunk.errors[box]);
    EXPECT_EQ(errors, (std::vector{0, 1, 4, 14, 40, 40}));
    EXPECT_EQ(TrnChunkChooseSplits(chunk, terrain->map, {1500, -1500, -100}), Boxes({0, 1, 5, 24, 97, 99}));
    EXPECT_EQ(TrnChunkChooseSplits(chunk, terrain->map, {INFINITY, 1e9f, 0}), Boxes({}));
}

TEST(TerrainLod, ALargerScaleMakesFarGroundFiner) {
    const TrnTerrainPtr terrain = MakeTerrain(1, 1, Hills);
    TrnChunk chunk = {};
    TrnChunkComputeErrors(chunk, terrain->map);
    const size_t usual = TrnChunkChooseSplits(chunk, terrain->map, {-35000, 0, 0}).count();
    TrnLodSetScale(nullptr, 10);
    EXPECT_GT(TrnChunkChooseSplits(chunk, terrain->map, {-35000, 0, 0}).count(), usual);
    TrnLodSetScale(nullptr, 1);
}

// The viewer moves back and forth faster than the work is done, and every setting changes meanwhile.
TEST(TerrainUpdate, TheWindowFollowsARestlessViewer) {
    const TrnTerrainPtr terrain = MakeTerrain(9, 5, Hills);
    TrnUpdate& update = terrain->update;
    update.radius = 2;
    RandomPm random;
    RandomSeed(random, 9);
    Vec3 eye = {6000, -7000, -1000};
    for (int frame = 0; frame < 300; ++frame) {
        eye = {eye.x + 1400 * RandomNextFloat(random) - 640, eye.y + 1400 * RandomNextFloat(random) - 700, eye.z};
        eye.y = std::clamp(eye.y, -15000.0f, 0.0f);
        if (frame % 100 == 30) TrnSetRadiusMultiplier(frame == 130 ? 2 : 1);
        TrnUpdateFrame(*terrain, eye, {});
        float z;
        if (frame % 50 == 7) TrnQueryAltitudeLod(*terrain, {{eye.x + 6000, eye.y}, 100}, z);
        if (frame % 100 != 99) continue;
        TrnSetPref(TrnPref::kDetail, frame == 99 ? 1 : 2);
        TrnApplyPrefs(*terrain);
        TrnUpdateFlush(*terrain);
        EXPECT_EQ(CountCracks(terrain->chunks, update.window), 0u);
        terrain->map.AllChunks().ForEach([&](uint32_t column, uint32_t row) {
            const TrnChunk* chunk = terrain->chunks.Find({column, row});
            ASSERT_EQ(chunk != nullptr, update.window.Contains(column, row));
            if (!chunk) return;
            EXPECT_TRUE(chunk->model && !chunk->pendingGeometry.handle && !chunk->pendingMaterial.handle);
            EXPECT_EQ(chunk->showsHighDetail, chunk->detail == TrnDetail::kHigh);
            EXPECT_EQ(chunk->lightLevel, chunk->textureLevel);
        });
    }
    for (const Vec3& away : {Vec3{-100000, 100000, 0}, Vec3{NAN, INFINITY, 0}}) {
        TrnUpdateFrame(*terrain, away, {});
        EXPECT_EQ(update.window, GridRect{});
    }
}

TEST(TerrainUpdate, NewGroundTakesManyFramesAndAppearsAtOnce) {
    const TrnTerrainPtr terrain = MakeTerrain(6, 2, Hills);
    terrain->update.radius = 3;
    auto shown = [&](float x, const TrnVisibleChunks& visible = {}) {
        TrnUpdateFrame(*terrain, {x, -100, -1000}, {});
        std::vector<HGrModel> models;
        return TrnCollectModels(*terrain, visible, models);
    };
    EXPECT_EQ(shown(3000), 8u);  // after a jump, the chunks appear in the first frame
    TrnSetUpdateEnabled(*terrain, false);
    for (int frame = 0; frame < 100; ++frame) ASSERT_EQ(shown(3100), 8u);
    TrnSetUpdateEnabled(*terrain, true);
    int frames = 0;
    while (frames < 100 && shown(3100) == 8) ++frames;
    EXPECT_TRUE(frames > 3 && frames < 100) << frames;
    EXPECT_EQ(shown(3100), 10u);

    constexpr uint32_t kRows[] = {0xFFFFFFFF, 0, 0b101100};
    EXPECT_EQ(shown(3100, {kRows, -3, -1}), 2u);
}

TEST(TerrainUpdate, NoFrameMakesUpForAPause) {
    auto framesToFollow = [](int pausedFrames) {
        const TrnTerrainPtr terrain = MakeTerrain(6, 2, Hills);
        TrnUpdateFrame(*terrain, {3000, -100, -1000}, {});
        TrnSetUpdateEnabled(*terrain, false);
        while (pausedFrames--) TrnUpdateFrame(*terrain, {3100, -100, -1000}, {});
        TrnSetUpdateEnabled(*terrain, true);
        int frames = 0;
        do TrnUpdateFrame(*terrain, {3100, -100, -1000}, {});
        while (++frames < 1000 && !terrain->update.tasks.IsEmpty());
        return frames;
    };
    const int usual = framesToFollow(0);
    EXPECT_GT(usual, 5);
    EXPECT_EQ(framesToFollow(100), usual);
}

}  // namespace
