// The stand-in game server. It has a service for each topic in which an answer depends on what happened before;
// everything else is played as scenes (Scenes.h). It only serves to demonstrate the client, and isn't meant to become a
// game. The settings' section "Game" may have:
//     firstMap  where new characters begin, and where players go when they leave a guild's hall
//     hall      the map that serves as the hall of every guild
//     trace     the ids of client messages to log, such as 65, 66
//     fault     what to do wrong: silent, mute, refuse or cut (SecureSession.h)
// A section such as "Map 1" names a map's content file, and says where players arrive:
//     file = 300001
//     start = 120, -30, 0, 1.57 ; x, y, plane, and the direction that players face: 0 is east, 1.57 north
//     field = 1                 ; not a town, but a map that each party would have to itself in a real game
//     gate = 2, 0, 2400         ; the map behind the gate, and the gate's x and y. Players arrive at the start of
//                               ; that map, unless another x, y and direction follow here
#pragma once

#include "sample/servers/Common/SecureSession.h"
#include "sample/servers/Common/World.h"

std::unique_ptr<Session> OpenGame(World& world, Connection& connection);
void StartServices(World& world, Player& player);  // for a player who has connected
