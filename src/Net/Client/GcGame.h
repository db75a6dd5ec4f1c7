// The connection to the game server, and the messages that maintain it.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GameSends = SendTable<S<8>,         // the client leaves
                            S<10, U32>>;  // the frame time in ms

}  // namespace MsgTable

void GcGameRegister();  // these messages don't belong to a service, so GameMsgRegister leaves them out

// Sets whether the client is waiting for the server. While it waits, the connection counts as lost after a minute of
// silence. A new connection begins in this state.
void GcGameSetSilenceLimited(bool isLimited);
