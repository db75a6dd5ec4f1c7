// Sends random messages (MadServer.h) to the whole interface. All windows that have a key are open, and the player uses
// keys and mouse meanwhile.
#include <cstdlib>

#include "Engine/Graphics/GrPostProc.h"
#include "Ui/Game/GmViewParts.h"
#include "test/Client/Game/MadServer.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Player final : public InGame {
public:
    using InGame::world;

    void Sit(uint32_t instanceType) {
        Enter(instanceType);
        world.AddNpc(3, {home.x + 200, home.y}, InMap::kFoes);
        for (const GmTopic* topic : GmViewGetTopics())
            for (const GmWindowDesc& window : topic->windows) Order(window.command);
        Live(kFrameMs);
    }
    void Act(Dice& dice) {
        const Vec2 place = {float(dice.Byte()) / 255, float(dice.Byte()) / 255};
        switch (dice.Below(7)) {
            case 0: return Press(' ' + dice.Below(64), kFrameMs, dice.Below(8));
            case 1:
            case 2: return Click(place);
            case 3: return PointAt(place), Wheel(int8_t(dice.Byte()) / 32);
            case 4: {
                PointAt(place);
                Hold(kLeft);
                Live(kFrameMs);
                PointAt({float(dice.Byte()) / 255, float(dice.Byte()) / 255});
                Live(kFrameMs);
                return Release(kLeft);
            }
            case 5: return Order(dice.Below(kCommands));
            case 6: return Live(dice.Byte() * 8);
        }
    }

private:
    void TestBody() override {}

    static constexpr uint32_t kCommands = 262;
    static void Order(uint32_t command) {
        if (command < kCommands) {
            GmViewOnKeyCommand({.code = command});
            GmViewOnKeyCommandUp({.code = command});
        }
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static Player& s_player = *new Player;
    Dice dice({data, size});
    s_player.Sit(dice.Below(2));
    while (!dice.IsUsedUp()) {
        if (dice.Below(4))
            DoAnything(s_player.world, dice);
        else
            s_player.Act(dice);
    }
    TextBufferRelease();
    // Frees the effects of the screen when the program ends, because the game view needs them until then. The pool of
    // models has to be destroyed later.
    [[maybe_unused]] static const int s_isRegistered = std::atexit(PostProcShutdown);
    return 0;
}
