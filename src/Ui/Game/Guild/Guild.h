// The guild window: the roster, the announcement and the history, the invitations and the alliance. A player without a
// guild sees who invites him. What it shows follows the server's word (Client/Guild/GuCli.h), never the player's wish.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure GuildProc;
