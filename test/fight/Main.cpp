// Looks at the sample's people as the game shows them: FightView sample/content fight.tga [SECONDS]
//
// One strikes a wolf, one casts, one runs and one has fallen. The picture is taken so many seconds after they begin.
#include <cstdio>

#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrPostProc.h"
#include "test/Problems.h"
#include "test/figures/Square.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {1024, 640};

HGrDevice CreateDevice() {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}

}  // namespace

int main(int count, char** words) {
    if (count < 3) return std::fprintf(stderr, "Usage: FightView CONTENT PICTURE.tga [SECONDS]\n"), 2;
    PackedContent content(words[1]);
    TellProblems();
    Owned device(CreateDevice());
    PostProcInitialize();
    TestImage picture(kImgArgb8888, kSize, kReferenceLevels);
    {
        Square square(device, kSize);
        square.Live(count > 3 ? std::stof(words[3]) : 0.8f,
                    [&] { GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]); });
    }
    ModelShutdown();
    PostProcShutdown();
    return ReferenceKeep(picture, words[2], nullptr) ? 0 : 1;
}
