// Sends random messages (MadServer.h) to the game state with its real views, while frames are drawn and the player
// selects agents.
#include "Engine/Model/MdlFile.h"
#include "test/Client/Game/MadServer.h"
#include "test/View/Agent/ViewWorld.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kLateFile = 70;

// Delivers the late model file. By now, its character may be doing anything.
void Arrive(ViewWorld& world) {
    static const std::string& s_model = *new std::string(
        ModelCompile(std::string(ViewWorld::kFigure) + "sequence ustdidl 2\nsequence uattack 1\ncue 0.5 1\n"));
    world.files.Put(kLateFile, s_model);
}

// Makes agents fight, which random messages alone would seldom do.
void Fight(ViewWorld& world, Dice& dice) {
    const AgentId a = dice.Below(8), b = dice.Below(8);
    const float amount = dice.Coordinate() / 512;
    switch (dice.Below(10)) {
        case 0:
        case 1:
        case 2: return world.Say(kEventOfTwo, {dice.Below(67), a, b, dice.Word()});
        case 3: return world.Say(kAmountOfTwo, {16 + dice.Below(48), a, b, amount});
        case 4: return world.Say(kAgentStatusChange, {a, dice.Word() << dice.Below(28)});
        case 5:
            return world.Say(kMissileLaunched,
                             {a, dice.Coordinate(), dice.Coordinate(), 0, amount, dice.Below(4), b, 0});
        case 6: return world.Say(kMissileHits, {a, b, dice.Word()});
        case 7: return world.Say(kAgentTransformed, {a, b});
        case 8: return world.Say(kAgentRemoved, {a});
        case 9: return Arrive(world);
    }
}

void Point(Dice& dice) {
    const uint32_t mask = dice.Word() | kAvCharacters;
    AvSetNearNameMask(mask);
    AvSelectSetAutoInView(mask & kAvWithMarker);
    AvSelectSetHighlight(AvPickAgent(mask, {dice.Coordinate() / 1024, 0}));
    if (dice.Below(2))
        AvSelectCycleNext(mask);
    else
        AvSelectCyclePrevious(mask);
    for (AgentId agent = 0; agent < 8; ++agent) {
        EdCheck(std::isfinite(AvGetHealthMeter(agent).fraction + Vec3LengthSquared(AvGetAgentPosition(agent))));
        if (agent == mask % 64) AvBuildMannequin(agent);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static ViewWorld& s_world = *new ViewWorld;
    Dice dice({data, size});
    s_world.Reenter(dice.Below(2));
    for (AgentId agent : {3, 4}) s_world.AddFighter(agent, {100.f * float(agent), 0});
    FileArchiveRemoveId(nullptr, kLateFile);
    ModelFileFlush();
    s_world.AddFighter(5, {500, 0}, InMap::kFoes, ViewWorld::File(kLateFile));
    while (!dice.IsUsedUp()) {
        const uint32_t choice = dice.Below(16);
        if (choice < 7)
            DoAnything(s_world, dice);
        else if (choice < 13)
            Fight(s_world, dice);
        else if (choice < 15)
            s_world.Frame(float(1 + dice.Byte()) / (choice == 13 ? 1000 : 50));
        else
            Point(dice);
    }
    s_world.files.log.clear();
    TextBufferRelease();
    return 0;
}
