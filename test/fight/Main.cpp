// Looks at the sample's figures and effects as the views show them: FightView sample/content fight.tga [SECONDS]
//
// One strikes a wolf, one casts, one runs, one has fallen and one has something to say. The picture is taken so many
// seconds after they begin.
#include <cstdio>

#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "test/View/Agent/ViewMap.h"
#include "test/scene/Reference.h"

namespace {

constexpr ImgSize kSize = {1024, 640};
enum : AgentId { kFighter = 10, kCaster, kRunner, kFallen, kWolf, kGuard };

constexpr uint32_t kHarbour = 300001;
constexpr Vec2 At(float x, float y) { return {x, y - 600}; }  // on its square
MapPoint PointAt(float x, float y) { return AgLocationAt(At(x, y), 0); }

HGrDevice CreateDevice() {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}

void SetScene(ViewMap& world) {
    auto addNpc = [&](AgentId agent, uint32_t model, Vec2 at, uint32_t side) {
        world.Say(86, {agent, model, 0, 0x64000000, 0, 0, 1, 5, u"\x0200"});
        world.Tell(Spawn{agent, at, kOwnerNpc + agent, AgKind::kCharacter, side, 0x5}.ToMessage());
    };
    world.Say(34, {InMap::kOwn});
    world.AddDressedPlayer(kFighter, At(-60, 0));
    world.AddDressedPlayer(kCaster, At(-150, 40));
    world.AddDressedPlayer(kRunner, At(-300, 170));
    world.AddDressedPlayer(kFallen, At(-90, -70));
    addNpc(kWolf, 1352001, At(10, 0), InMap::kFoes);
    addNpc(kGuard, 1350060, At(120, 30), InMap::kOwnSide);
    world.Frame();
    world.Equip(kFighter, kEquipMainHand, 1062001, 27);
    world.Equip(kCaster, kEquipMainHand, 1062005, 26);
    world.Say(54, {kFighter, 1.4f, 1.f});
    world.Say(160, {11, kGuard, 0});
    world.Say(160, {6, kGuard, 1});
    world.Say(163, {34, kWolf, 0.7f});
    world.Say(163, {34, kCaster, 0.4f});
    world.Say(242, {kFallen, 0x10});
    AvSelectSetTarget(kWolf);
    AvFlagPlace(0, PointAt(180, 120));
    world.Watch(2);

    world.Say(42, {kRunner, At(600, 170).x, At(600, 170).y, 0, 0});
    world.Say(160, {21, kCaster, 1});
    world.Say(161, {60, kCaster, kWolf, 14});
    world.Say(161, {4, kFighter, kWolf, 0});
    world.Say(160, {1, kFighter, 0});
    world.Say(164, {16, kWolf, kFighter, -0.1f});
    AvSelectPlaceMarker(PointAt(70, -70));
}

}  // namespace

int main(int count, char** words) {
    if (count < 3) return std::fprintf(stderr, "Usage: FightView CONTENT PICTURE.tga [SECONDS]\n"), 2;
    LogAddCallback([](int level, const char16_t* text) {
        if (level >= 2) std::fprintf(stderr, "%s\n", std::filesystem::path(text).c_str());
    });
    PackedContent content(words[1]);
    Owned device(CreateDevice());
    TestImage picture(kImgArgb8888, kSize, kReferenceLevels);
    {
        constexpr uint32_t kModelEffects = 206255;
        ViewMap world;
        ConstLoad();
        PostProcInitialize();
        ModelEffectsStartup(kModelEffects);
        MdlSuspendReadiness(true);
        world.render = [&](std::vector<HGrModel>& models) {
            MapDrawPass({}, ViewMap::kFrame);
            const std::optional<GrArgb> background = MapDraw(models, nullptr, ViewMap::kFrame);
            PostProcManagerRender(models, {}, true, background.value_or(0xFF000000));
            GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]);
            GrDeviceEndFrame(device);
        };
        world.Begin(FileIdToName(kHarbour), InMap::kField);
        MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
        const Vec3 middle = AvMapGroundPoint(PointAt(0, 0));
        world.camera = {Vec3Add(middle, {0, -330, -150}), Vec3Add(middle, {0, 0, -40})};
        SetScene(world);
        world.Watch(count > 3 ? std::stof(words[3]) : 0.8f);
    }
    ModelShutdown();
    PostProcShutdown();
    return ReferenceKeep(picture, words[2], nullptr) ? 0 : 1;
}
