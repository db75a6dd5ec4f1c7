// The connection to the game server, and the messages that maintain it.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GameSends = SendTable<S<8>,         // sent when the client leaves
                            S<10, U32>>;  // the time from one picture to the next, in ms

}  // namespace MsgTable

void GcGameRegister();

// Sets whether the client is waiting for the server. During such a wait, the connection counts as lost after a minute
// of silence. A new connection begins with a wait.
void GcGameAwait(bool isAwaited);
