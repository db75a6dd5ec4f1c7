#include "Client/Game/GameState.h"

void GameStateRegister() {
    // Who moves, and what is known of them.

    // Where the player is, and what the player owns.

    // Playing with others.
}
