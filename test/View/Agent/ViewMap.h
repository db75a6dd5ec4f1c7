// The game state on a real map, with the real views. Tests draw it frame by frame. Create the archive and a device
// before a ViewMap.
#pragma once

#include <cmath>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"
#include "View/Composite/Cps.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/View/Agent/DressedMap.h"

struct WithCinematics {
    WithCinematics() { CiCliRegister(); }
};

class ViewMap : WithCinematics, public DressedMap {
public:
    static constexpr float kFrame = 0.05f;

    void Begin(const char16_t* map, uint32_t instanceType) {
        CpsStartup();
        MapLoadByName(map);
        Reenter(instanceType);
    }
    ~ViewMap() {
        AvShutdown();
        SetViews(nullptr);
        CpsShutdown();
        CpsDataRelease();
        MapUnload();
    }

    void Reenter(uint32_t instanceType) {
        AvShutdown();
        Leave();
        Say(kNextMap, {kOwnPlayer, 55, instanceType});
        AvStartup();
        Enter(instanceType);
        Frame();
    }

    void Update(float seconds = kFrame) {
        Say(kTick, {uint32_t(seconds * 1000)});
        Pass(uint32_t(seconds * 1000));
        AvSetCamera(camera.eye, camera.target);
        AvUpdate(seconds);
    }
    void Frame(float seconds = kFrame) {
        Update(seconds);
        MapFrameLookThrough(camera);
        ModelViewChanged(camera.eye, MapUpdate(camera.eye, camera.target, seconds, kModelUp));
        ModelAdvanceTime(seconds);
        std::vector<HGrModel> models;
        AvDraw(models, seconds);
        render(models);
    }
    void Watch(float seconds) {
        for (long frames = std::lround(seconds / kFrame); frames; --frames) Frame();
    }
    // Counts the frames until `test` holds. -1: it doesn't within ten seconds.
    template <class Test>
    int FramesUntil(Test test) {
        for (int frames = 1; frames <= 200; ++frames)
            if (Frame(), test()) return frames;
        return -1;
    }

    MapCamera camera = {{-300, 0, -200}, {0, 0, -140}};  // the plain is at z = -100
    std::function<void(std::vector<HGrModel>& figures)> render = [](std::vector<HGrModel>& figures) {
        GrModelBindViewList(figures);
        GrDeviceRenderModels(nullptr, figures);
        GrDeviceFlush(nullptr);
        GrDeviceEndFrame(nullptr);
    };
};
