#include "Client/Game/GameState.h"

#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Trade/TrdCli.h"
#include "Engine/Agent/Agent.h"

void GameStateRegister() {
    // Who moves, and what is known of them.
    AgRegister();

    // Where the player is, and what the player owns.
    MsCliRegister();
    ItCliRegister();
    TrdCliRegister();

    // Playing with others.
}
