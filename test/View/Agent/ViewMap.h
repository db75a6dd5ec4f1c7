// The game state with the real views, frame by frame. The archive and a device must be there before it.
#pragma once

#include <cmath>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"
#include "View/Composite/Cps.h"
#include "sample/servers/Common/Outfit.h"
#include "test/Client/InMap.h"
#include "test/Engine/Map/MapFrames.h"

struct WithCinematics {
    WithCinematics() { CiCliRegister(); }
};

class ViewMap : WithCinematics, public InMap {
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
        Say(408, {kOwnPlayer, 55, instanceType});
        AvStartup();
        Enter(instanceType);
        Frame();
    }

    // These two need the sample's content.
    void Equip(AgentId agent, uint32_t slot, uint32_t file, uint32_t type, uint32_t flags = 0, uint32_t dye = 0) {
        const uint32_t item = ++m_lastItem;
        Say(355, {item, file, type, kArmourTint, dye, 0, 0, flags, 1, 1, 1, u"\x0200", 0});
        Say(111, {agent, slot, item});
    }
    void AddDressedPlayer(AgentId agent, Vec2 at, uint32_t side = kOwnSide) {  // its number decides its looks
        constexpr std::pair<EquipSlot, ItemType> kPieces[] = {{kEquipHead, kItemTypeHead},
                                                              {kEquipChest, kItemTypeChest},
                                                              {kEquipFeet, kItemTypeFeet},
                                                              {kEquipHands, kItemTypeHands},
                                                              {kEquipLegs, kItemTypeLegs}};
        const AppearanceWord looks = CharDataPackField(kAppearanceProfession, 1) |
                                     CharDataPackField(kAppearanceBodyType, agent % 2) |
                                     CharDataPackField(kAppearanceHairStyle, agent % 3);
        Say(89, {agent, agent, looks, 0, 0, 0, u"Bob"});
        Tell(Spawn{agent, at, kOwnerPlayer + agent, AgKind::kCharacter, side, 0x5}.ToMessage());
        AgWorldAdvance(0);
        for (uint32_t piece = 0; piece < std::size(kPieces); ++piece)
            Equip(agent, kPieces[piece].first, ArmourComposite(ArmourSet(1 + agent / 2 % 2), ArmourPiece(piece), 1),
                  kPieces[piece].second, kItemIsComposite | kItemDyed, 2 + agent % 11);
    }

    void Update(float seconds = kFrame) {
        Say(31, {uint32_t(seconds * 1000)});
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
    // In frames: how long it takes until the test holds. -1: it doesn't, within ten seconds.
    template <class Test>
    int FramesUntil(Test test) {
        for (int frames = 1; frames <= 200; ++frames)
            if (Frame(), test()) return frames;
        return -1;
    }

    MapCamera camera = {{-300, 0, -200}, {0, 0, -140}};  // the plain lies 100 high
    std::function<void(std::vector<HGrModel>& figures)> render = [](std::vector<HGrModel>& figures) {
        GrModelBindViewList(figures);
        GrDeviceRenderModels(nullptr, figures);
        GrDeviceFlush(nullptr);
        GrDeviceEndFrame(nullptr);
    };

private:
    uint32_t m_lastItem = 0;
};
