// Looks at the sample's people as the game shows them: FightView sample/content fight.tga [SECONDS]
//
// One strikes a wolf, one casts, one runs and one has fallen. SECONDS is how long they act before the picture is taken.
#include <cstdio>

#include "Engine/Graphics/GrPostProc.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/PackedContent.h"
#include "test/Problems.h"
#include "test/figures/Square.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {1024, 640};

}  // namespace

int main(int count, char** words) {
    if (count < 3) return std::fprintf(stderr, "Usage: FightView CONTENT PICTURE.tga [SECONDS]\n"), 2;
    PackedContent content(words[1]);
    TellProblems();
    Owned device(CreateRealDevice(GrBackEndKind::kDx9, kSize));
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
