// Draws views of a map, for people who write one: MapView sample/content 300001 view.tga
//
// Without further arguments, it draws the view of the loading screen. Views that you ask for stand side by side:
//     from 0 -900 200 0 0 100    the eye and what it looks at, with heights above the sea
//     at 0 -500 90               the view of a player who stands there and looks towards this bearing
// "paths" shows where one can walk, "fireworks" starts them, and "8" draws with Direct3D 8.
#include <algorithm>
#include <cstdio>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/MapDebug.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/PackedContent.h"
#include "test/Problems.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {960, 600};

std::vector<MapCamera> ReadCameras(std::span<char*> words) {
    std::vector<MapCamera> cameras;
    for (size_t i = 0; i < words.size(); ++i) {
        auto next = [&] { return ++i < words.size() ? std::stof(words[i]) : 0; };
        if (const std::string_view word = words[i]; word == "from") {
            cameras.push_back({{next(), next(), -next()}, {next(), next(), -next()}});
        } else if (word == "at") {
            const Vec2 place = {next(), next()};
            cameras.push_back(MapFrameBehind(place, next()));
        }
    }
    if (cameras.empty()) cameras.push_back(MapGetPreviewCamera());
    return cameras;
}

}  // namespace

int main(int count, char** words) {
    if (count < 4) {
        std::fprintf(stderr, "Usage: MapView CONTENT FILE PICTURE.tga [VIEW...] [paths] [fireworks] [8]\n");
        return 2;
    }
    auto isAsked = [&](std::string_view word) { return std::find(words + 4, words + count, word) != words + count; };
    PackedContent content(words[1]);
    TellProblems();
    Owned device(CreateRealDevice(isAsked("8") ? GrBackEndKind::kDx8 : GrBackEndKind::kDx9, kSize));
    PostProcInitialize();

    MapLoadByName(FileIdToName(uint32_t(std::stoul(words[2]))));
    if (!MapIsPathDataInSync()) std::fprintf(stderr, "The paths are out of sync.\n");
    MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
    if (isAsked("paths")) MapTogglePathOverlay();
    if (isAsked("fireworks")) MapFrameStartFireworks();
    const std::vector<MapCamera> cameras = ReadCameras({words + 4, words + count});
    const uint32_t columns = cameras.size() > 1 ? 2 : 1, rows = uint32_t(cameras.size() + 1) / 2;
    TestImage picture(kImgArgb8888, {columns * kSize.width, rows * kSize.height}, kReferenceLevels);
    for (uint32_t view = 0; view < cameras.size(); ++view) {
        constexpr int kFrames = 10;
        for (int frame = 1; frame <= kFrames; ++frame) {
            MapFrameRender(cameras[view], 0.2f);
            if (frame == kFrames) ReferenceTake(picture, view, kSize);
            GrDeviceEndFrame(device);
        }
    }
    MapUnload();
    ModelShutdown();
    PostProcShutdown();
    return ReferenceKeep(picture, words[3], nullptr) ? 0 : 1;
}
