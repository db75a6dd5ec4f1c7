// The state of the game, as the server reports it: all services together. They need no window and no graphics device.
#pragma once

// Registers all services. Call it once, before the first event context is made and before the network starts.
void GameStateRegisterServices();
