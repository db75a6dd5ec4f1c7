// What the client tells the game server about trade between two players.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using TradeSends = SendTable<S<0, U32>,      // join the trade: partner
                             S<1>,           // cancel the trade
                             S<2, U32, U8>,  // add an item: item, count
                             S<3, U32>,      // offer the items and this money
                             S<4>,           // accept no longer
                             S<5, U32, U8>,  // take an item back: item, count
                             S<6>,           // take the offer back
                             S<7>>;          // accept

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void TrdMsgSend(const Values&... values) {
    MsgSend<MsgTable::TradeSends, Id>(GcGetGameConn(), values...);
}
