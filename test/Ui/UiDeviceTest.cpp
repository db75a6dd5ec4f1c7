#include <gtest/gtest.h>

#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Settings/Param.h"
#include "Ui/Options/UiDevice.h"
#include "test/Ui/Preferences.h"

namespace {

TEST(UiDevice, DrawsWithTheVersionOfDirect3DThatIsAskedFor) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    LoadPreferences();
    GrBackEndSet(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    for (uint32_t isOld : {1, 0}) {
        ParamSetFlag(kParamDx8, isOld);
        HGrDevice device = UiDeviceCreate(false);
        ASSERT_TRUE(device);
        EXPECT_EQ(GrDeviceGetBackEnd(device), isOld ? GrBackEndKind::kDx8 : GrBackEndKind::kDx9);
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceEndFrame(device);
        HandleClose(device);
    }
}

}  // namespace
