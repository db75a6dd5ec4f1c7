#include "Engine/Controls/CtlImg.h"
#include "Engine/Graphics/GrBuild.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

using CtlImages = ControlTest;

TEST_F(CtlImages, KeepTheirProportionsAsTheirStyleSays) {
    HGrMaterial material = GrMaterialCreateFromColor(0xFFFF0000);
    const struct {
        uint32_t style;
        Vec2 upperLeft, lowerRight;  // where the corners of a picture of 64 x 32 are in a frame of 32 x 32
    } cases[] = {{0, {0, 32}, {32, 0}},
                 {kCtlImgCovers, {-16, 32}, {48, 0}},
                 {kCtlImgCoversFromCorner, {0, 32}, {64, 0}},
                 {kCtlImgFits, {0, 24}, {32, 8}}};
    for (const auto& c : cases) {
        CtlImgPicture picture = {material, {64, 32}};
        HFrame image = Make(CtlImgProc, c.style, {100, 100, 132, 132}, 7, UserWord(&picture));
        EXPECT_EQ(CtlImgToFrame(image, {0, 0}), c.upperLeft) << c.style;
        EXPECT_EQ(CtlImgToFrame(image, {1, 1}), c.lowerRight) << c.style;
        EXPECT_EQ(CtlImgFromFrame(image, c.lowerRight), (Vec2{1, 1})) << c.style;
        EXPECT_EQ(FrameMeasure(image, {32, 100}), (Vec2{32, 16}));
        EXPECT_EQ(FrameMeasure(image, {100, 8}), (Vec2{16, 8}));
        FrameDestroy(image);
    }
    HandleClose(material);
}

TEST_F(CtlImages, KeepTheirImageListAndReportTheMouse) {
    HFrameImageList list = FrameImageListCreate({kImgArgb8888}, {16, 16});
    HFrame image = Make(CtlImageListProc);
    EXPECT_EQ(FrameMeasure(image, {100, 100}), Vec2{});
    CtlImageListSetImage(image, {list, FrameImageListAllocIndex(list)});
    HandleClose(list);
    Step();
    EXPECT_EQ(FrameMeasure(image, {100, 100}), (Vec2{16, 16}));
    HandleClose(CtlImageListGetImage(image).list);
    Click(image, {5, 5});
    EXPECT_EQ(TakeNotices(), "");
    FrameSetMouseFlags(image, kFrTakesLeft | kFrTakesHover, 0);
    Click(image, {5, 5});
    EXPECT_EQ(TakeNotices(), "7:6=1 7:7");
}

}  // namespace
