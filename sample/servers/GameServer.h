// The stand-in game server. Players see each other's chat and walk alone. The settings' section "Game" may have:
//     firstMap  where new characters begin
//     fault     what to do wrong: silent, refuse or cut
// A section like "Map 1" tells a map's content file and where players arrive:
//     file = 300001
//     start = 1200.5, -300, 0   ; x, y, plane
#pragma once

#include "sample/servers/SecureSession.h"
#include "sample/servers/World.h"

std::unique_ptr<Session> OpenGame(World& world, Connection& connection);
