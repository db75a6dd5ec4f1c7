#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Frame/Offscreen.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Path/TestLand.h"

namespace {

class PathView : public OffscreenDevice {
protected:
    // Returns the colour in the middle of the screen. The view ends after 300 units.
    GrArgb Look(const Vec3& eye, const Vec3& ahead) {
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1, 300);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, eye, eye + ahead, {0, 0, -1});
        std::vector<HGrModel> drawn;
        PathAddDebugModel(paths.get(), drawn);
        GrModelBindViewList(drawn);
        GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
        GrDeviceRenderModels(device, drawn);
        GrDeviceFlush(device);
        TestImage picture(kImgArgb8888, kScreen, 1);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kScreen, picture.levels[0]);
        GrDeviceEndFrame(device);
        return picture.At(kScreen.width / 2, kScreen.height / 2) & 0xFFFFFF;
    }
    Paths paths;
};

TEST_F(PathView, ShowsWallsAndObstaclesButNoOpenings) {
    TestLand land = BridgedRoom();
    land.obstacles = {{{800, 850}, 30}};
    paths = land.Load();
    auto ground = [](Vec2) { return -500.0f; };
    PathSetDebugView(paths.get(), true, 0xFFFF0000, ground);
    EXPECT_EQ(Look({500, 200, -550}, {0, 1, 0}), 0xFF0000u);   // the bridge's flank
    EXPECT_EQ(Look({200, 500, -550}, {-1, 0, 0}), 0xFF0000u);  // the room's side
    EXPECT_EQ(Look({600, 850, -550}, {1, 0, 0}), 0xFF0000u);   // the obstacle
    EXPECT_EQ(Look({200, 200, -550}, {0, 1, 0}), 0u);          // no wall between two trapezoids
    EXPECT_EQ(Look({250, 500, -550}, {1, 0, 0}), 0u);          // a portal

    PathSetDebugView(paths.get(), true, 0xFF00FF00, ground);
    EXPECT_EQ(Look({500, 200, -550}, {0, 1, 0}), 0x00FF00u);
    PathSetDebugView(paths.get(), false, 0, ground);
    EXPECT_EQ(Look({500, 200, -550}, {0, 1, 0}), 0u);
}

}  // namespace
