// Sends the whole game state random messages, while time passes and the player keeps playing. The messages are
// well-formed, and belong to any service that has registered its table. If a service guarantees something at all times,
// LookAround (MadServer.h) should check it.
#include "test/Client/Game/MadServer.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static InMap& s_world = (CiCliRegister(), *new InMap);
    Dice dice({data, size});
    s_world.Leave();
    s_world.Enter(dice.Below(2));
    s_world.AddNpc(3, {200, 0}, InMap::kFoes);
    while (!dice.IsUsedUp()) {
        DoAnything(s_world, dice);
    }
    TextBufferRelease();
    return 0;
}
