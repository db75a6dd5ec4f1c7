// What the client tells the game server about chat.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using ChatSends = SendTable<S<103, Str<138>, Agent>>;  // say something: text, agent meant

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void CtMsgSend(const Values&... values) {
    MsgSend<MsgTable::ChatSends, Id>(GcGetGameConn(), values...);
}
