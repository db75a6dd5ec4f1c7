// What the client tells the game server about guilds.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using GuildSends = SendTable<S<183, U32, Str<20>>,       // about a player, by the leader: request, name
                             S<184, U32, Str<20>>,       // about a player, by the leader: request, name
                             S<185, U32, Str<32>, U8>,   // to another guild: request, name, kind
                             S<186, U32, Blob<16>, U8>,  // answer an invitation: request, guild, kind
                             S<187, U32, Blob<16>, U8>,  // answer an invitation the other way: request, guild, kind
                             S<188, U32, Str<20>>,       // about a player, by an officer: request, name
                             S<189, U32, U16>,           // by the leader: request, value
                             S<190, U32, Str<20>>,       // about a player, by an officer: request, name
                             S<191, U32>,                // about oneself: request
                             S<192, U32>,                // leave the alliance: request
                             S<193, U32, Str<20>>,       // about a player, by an officer: request, name
                             S<194, U32, Str<256>>,      // the announcement: request, text
                             S<195, U32, U8, Str<32>>>;  // about another guild: request, kind, name

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void GuMsgSend(const Values&... values) {
    MsgSend<MsgTable::GuildSends, Id>(GcGetGameConn(), values...);
}
