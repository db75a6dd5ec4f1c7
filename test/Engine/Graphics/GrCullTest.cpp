#include <algorithm>
#include <cmath>

#include "Base/rtl/Random.h"
#include "Engine/Graphics/GrCull.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

using GrCull = RecorderTest;

TEST_F(GrCull, FindsTheCellsThatACameraSees) {
    constexpr float kCell = 192;
    constexpr int kRows = 60;
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 1.2f, 3000);
    for (int camera = 0; camera < 30; ++camera) {
        const Vec3 eye = {RandomRange(-2000, 2000), RandomRange(-2000, 2000), -500};
        const Vec3 target = {RandomRange(-2000, 2000), RandomRange(-2000, 2000), RandomRange(-900, 0)};
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, eye, target, {0, 0, -1});

        GrCellSpan rows[kRows];
        const GrCellRect rect = GrCullFrustumToGrid({kCell, kCell}, -kRows / 2, rows);
        // Random places between the eye and the far plane, all of them in sight.
        int seen = 0, cells = 0;
        bool isHit[kRows][200] = {};
        for (int i = 0; i < 20000; ++i) {
            const Vec3 end = GrTransUnprojectPoint(GrDepth::kFar, RandomRange(-1, 1), RandomRange(-1, 1));
            const Vec3 place = eye + (end - eye) * std::sqrt(RandomGetFloat());
            const int x = int(std::floor(place.x / kCell)), y = int(std::floor(place.y / kCell));
            ASSERT_TRUE(x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom);
            const GrCellSpan& row = rows[y + kRows / 2];
            ASSERT_TRUE(x >= row.first && x < row.end) << x << ", " << y;
            isHit[y + kRows / 2][x + 100] = true;
        }
        for (const auto& row : isHit) seen += int(std::ranges::count(row, true));
        for (const GrCellSpan& row : rows) cells += row.end - row.first;
        EXPECT_GT(seen, cells * 0.6f);
    }
    GrCellSpan beyond[3] = {{1, 1}, {1, 1}, {1, 1}};
    GrCullFrustumToGrid({kCell, kCell}, 1000, beyond);
    for (const GrCellSpan& row : beyond) EXPECT_EQ(row, (GrCellSpan{0, 0}));
}

}  // namespace
