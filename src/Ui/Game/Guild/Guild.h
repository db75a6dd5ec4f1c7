// The guild window: the roster, the announcement and the history, the invitations and the alliance. A player without a
// guild sees only invitations. The window shows what the server has confirmed (Client/Guild/GuCli.h), never what the
// player has merely asked for.
#pragma once

#include "Engine/Frame/FrTypes.h"

FrameProcedure GuildProc;
