// The game as the server tells it: all services together. They run without a window or a device.
#pragma once

// Once, before the first event context is made and before the network starts.
void GameStateRegister();
