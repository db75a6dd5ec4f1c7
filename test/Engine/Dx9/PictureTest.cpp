// Pictures, drawn by the real device without a display.
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "Engine/Dx9/Dx9Ddi.h"

namespace {

class PictureTest : public testing::Test {
protected:
    PictureTest() {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
        device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 320);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, 240);
        GrDeviceSetMode(device, GrDevMode::kWindowed);
    }
    ~PictureTest() override { HandleClose(device); }

    HGrDevice device;
};

}  // namespace

TEST_F(PictureTest, AWindowIsCleared) {
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0xFF204060);
    std::vector<uint32_t> pixels(320 * 240);
    GrDeviceReadBackBuffer(device, kImgArgb8888, {320, 240}, pixels.data());
    EXPECT_EQ(pixels[0], 0xFF204060);
    EXPECT_EQ(pixels.back(), 0xFF204060);
    GrDeviceEndFrame(device);
}
