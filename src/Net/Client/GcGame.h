// The connection to the game server, and the messages that maintain it.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GameSends = SendTable<S<8>,         // the client leaves
                            S<10, U32>>;  // the frame time in ms

}  // namespace MsgTable

void GcGameRegister();  // these messages don't belong to a service, so GameMsgRegisterTables leaves them out

// Sets whether the connection counts as lost when the server has been silent for a minute. A new connection does.
void GcGameSetTimeoutEnabled(bool isEnabled);
