// The whole game state against a server that has gone mad: well-formed messages of every service, with wild values and
// in wild order, while time passes and the player keeps playing. A service joins by registering its table; what it
// promises to hold at all times goes into LookAround of MadServer.h.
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
