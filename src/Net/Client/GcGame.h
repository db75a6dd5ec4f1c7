// The messages that keep the connection to the game server, beside those of the game's services.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GameSends = SendTable<S<8>,         // the client leaves
                            S<10, U32>>;  // how long a frame takes

}  // namespace MsgTable

void GcGameRegister();
