// Looks at a map, for those who write one: MapView sample/content 300001 view.tga
//
// Without more it shows the loading screen's view. Or give the eye and what it looks at, with heights above the sea:
// MapView sample/content 300001 view.tga 0 -900 200 0 0 100. Behind these, "paths" shows where one can walk,
// "fireworks" starts them, and "8" draws with Direct3D 8.
#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/MapDebug.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {1024, 640};

HGrDevice CreateDevice(GrBackEndKind kind) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(kind, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}

}  // namespace

int main(int count, char** words) {
    if (count < 4) {
        std::fprintf(stderr,
                     "Usage: MapView CONTENT FILE PICTURE.tga [X Y HEIGHT X Y HEIGHT] [paths] [fireworks] [8]\n");
        return 2;
    }
    auto isAsked = [&](std::string_view word) { return std::find(words + 4, words + count, word) != words + count; };
    auto point = [&](int first) {
        return Vec3{std::stof(words[first]), std::stof(words[first + 1]), -std::stof(words[first + 2])};
    };
    LogAddCallback([](int level, const char16_t* text) {
        if (level >= 2) std::fprintf(stderr, "%s\n", std::filesystem::path(text).c_str());
    });
    PackedContent content(words[1]);
    Owned device(CreateDevice(isAsked("8") ? GrBackEndKind::kDx8 : GrBackEndKind::kDx9));
    PostProcInitialize();

    MapLoadByName(FileIdToName(uint32_t(std::stoul(words[2]))));
    if (!MapIsPathDataInSync()) std::fprintf(stderr, "The paths are out of sync.\n");
    MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
    if (isAsked("paths")) MapTogglePathOverlay();
    if (isAsked("fireworks")) {
        const std::u16string flash = FileIdToName(158346).text;
        MapEnvStartFireworks({{flash, FileIdToName(277110).text, FileIdToName(33265).text, flash}});
    }
    const MapCamera camera = count >= 10 ? MapCamera{point(4), point(7)} : MapGetPreviewCamera();
    TestImage picture(kImgArgb8888, kSize, kReferenceLevels);
    for (int frame = 0; frame < 12; ++frame) {
        MapFrameRender(camera, 0.15f);
        GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]);
        GrDeviceEndFrame(device);
    }
    MapUnload();
    ModelShutdown();
    PostProcShutdown();
    return ReferenceKeep(picture, words[3], nullptr) ? 0 : 1;
}
