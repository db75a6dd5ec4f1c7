// What the client tells the game server about cinematics.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using CinematicSends = SendTable<S<102>>;  // skip it

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void CiMsgSend(const Values&... values) {
    MsgSend<MsgTable::CinematicSends, Id>(GcGetGameConn(), values...);
}
