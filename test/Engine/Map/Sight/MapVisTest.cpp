#include <gtest/gtest.h>

#include "Engine/Graphics/GrCull.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Sight/MapVis.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

constexpr Vec4 kRect = {-6144, -3072, 6144, 9216};
constexpr int32_t kCells = 64;
constexpr float kNoWater = 1000;

class Visibility : public RecorderTest {
protected:
    Visibility() { heights.Fill(0); }

    MapVis::Result Look(const Vec3& eye, Vec2 at, float waterZ = kNoWater) {
        GrTransLoadIdentity(kGrStackProjection);
        GrTransFrustum(kGrStackProjection, {-15000, -10000, 15000, 10000}, 20000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, eye, {at.x, at.y, eye.z}, {0, 0, -1});
        return vis.Update(heights, kRect, eye, waterZ);
    }
    // The cell is counted from the map's north-west corner.
    bool Sees(int32_t column, int32_t row, MapVis::CellSet set = MapVis::kVisible, uint32_t level = 0) const {
        return vis.IsVisible(set, level, {column - vis.CornerSample().column / 2, row - vis.CornerSample().row / 2});
    }
    void RaiseRidge(float z) {  // from north to south, east of the middle
        GridRect{70, 0, 77, 2 * kCells + 1}.ForEach([&](uint32_t x, uint32_t y) { heights.At(x, y) = z; });
    }

    TiledGrid<float> heights{2 * kCells, 2 * kCells};
    MapVis vis;
};

TEST_F(Visibility, OnFlatGroundIsTheFrustumEvenFromTheEdges) {
    for (const Vec2 eye : {Vec2{0, 3000}, {6144, 3000}, {6154, -3082}, {0, -3072}, {-6154, 3000}, {0, 9226}}) {
        Look({eye.x, eye.y, -300}, {500, 3500}, 0);
        GrCellSpan spans[kCells];
        GrCullFrustumToGrid({192, 192}, int32_t(kRect.y / 192), spans);
        int32_t seen = 0, wrong = 0;
        for (int32_t i = 0; i < kCells * kCells; ++i) {
            const int32_t column = i % kCells, row = i / kCells, x = column + int32_t(kRect.x / 192);
            const GrCellSpan span = spans[kCells - 1 - row];
            const bool isInView = x >= span.first && x < span.end;
            seen += isInView;
            wrong += Sees(column, row) != isInView || Sees(column, row, MapVis::kMirrored) != isInView;
            for (uint32_t level = 1; level < MapVis::kLevels; ++level)
                wrong += isInView && !Sees(column, row, MapVis::kVisible, level);
        }
        EXPECT_GT(seen, 500);
        EXPECT_EQ(wrong, 0) << eye.x << ", " << eye.y;
    }
}

TEST_F(Visibility, ARidgeHidesWhatIsLowBehindIt) {
    RaiseRidge(-600);
    Look({-1000, 3072, -200}, {0, 3072});
    EXPECT_TRUE(Sees(30, 32) && Sees(35, 32));
    EXPECT_FALSE(Sees(45, 32) || Sees(60, 32) || Sees(60, 32, MapVis::kVisible, 3));
    EXPECT_FALSE(Sees(30, 32, MapVis::kMirrored));

    vis.Reset();
    vis.SetTileRaiser([](uint32_t column, uint32_t row, auto cells) {
        if (column == 3 && row == 2) cells[12].top = -9000;  // a tower
    });
    Look({-1000, 3072, -200}, {0, 3072});
    EXPECT_TRUE(Sees(60, 32));
    EXPECT_FALSE(Sees(45, 32));
    vis.ToggleVisDataUse();
    Look({-1000, 3072, -200}, {0, 3072});
    EXPECT_FALSE(Sees(60, 32));
}

TEST_F(Visibility, IsComputedAgainOnlyWhenItMayHaveGrown) {
    EXPECT_TRUE(Look({10, 10, -300}, {0, 500}).hasChanged);
    EXPECT_FALSE(Look({20, 20, -100}, {500, 0}).hasChanged);
    EXPECT_FALSE(Look({20, 20, -350}, {500, 0}).hasChanged);
    EXPECT_TRUE(Look({20, 20, -350.5f}, {500, 0}).hasChanged);
    EXPECT_TRUE(Look({200, 20, -350.5f}, {500, 0}).hasChanged);
    EXPECT_TRUE(Look({200, 20, -350.5f}, {500, 0}, 0).hasChanged);
}

}  // namespace
