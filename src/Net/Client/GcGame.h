// What keeps the connection to the game server, beside the messages of the game's services.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GameSends = SendTable<S<8>,         // the client leaves
                            S<10, U32>>;  // how long a frame takes

}  // namespace MsgTable

void GcGameRegister();

// Whether the server has to go on now. If it doesn't say anything then, the connection counts as lost after a while. It
// begins so: a client that is told nothing has no other way to notice.
void GcGameAwait(bool isAwaited);
