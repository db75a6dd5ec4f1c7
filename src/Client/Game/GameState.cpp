#include "Client/Game/GameState.h"

#include "Engine/Agent/Agent.h"

void GameStateRegister() {
    // Who moves, and what is known of them.
    AgRegister();

    // Where the player is, and what the player owns.

    // Playing with others.
}
