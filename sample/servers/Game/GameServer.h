// The stand-in game server. It has a service for each topic in which an answer depends on what went before; all else
// is played as scenes (Scenes.h). It is there to show the client, not to become a game. The settings' section "Game"
// may have:
//     firstMap  where new characters begin, and where one goes from a hall
//     hall      the map of the guilds' halls
//     trace     the clients' messages that are logged, as 65, 66
//     fault     what to do wrong: silent, mute, refuse or cut
// A section like "Map 1" tells a map's content file and where players arrive:
//     file = 300001
//     start = 1200.5, -300, 0   ; x, y, plane, and where one faces: 0 is east, 1.57 north
//     field = 1                 ; each party would have it to itself; else it is a town
//     gate = 2, 0, 2400         ; the map that it leads to, x, y; and where one comes out, if not at its start
#pragma once

#include "sample/servers/Common/SecureSession.h"
#include "sample/servers/Common/World.h"

std::unique_ptr<Session> OpenGame(World& world, Connection& connection);
void StartServices(World& world, Player& player);  // of one who has connected
