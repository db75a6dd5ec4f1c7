// What the client tells the game server about the agents: everything that stands or moves in the world.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using AgentSends = SendTable<S<11>,   // the clock's ticks stay away
                             S<12>>;  // the ticks are back

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void AgMsgSend(const Values&... values) {
    MsgSend<MsgTable::AgentSends, Id>(GcGetGameConn(), values...);
}
