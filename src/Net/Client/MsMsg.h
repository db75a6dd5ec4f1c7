// What the client tells the game server about maps, missions and tournaments.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using MissionSends = SendTable<S<139>,                    // the map's files are here
                               S<140>,                    // ready, without a map
                               S<141>,                    // ready to make a character
                               S<142, Str<20>, Blob<8>>,  // make the character: name, looks
                               S<143>,                    // the map can't be loaded
                               S<144, U16, U8>,           // list a board of feats: category, board
                               S<145, U32>,               // watch a match
                               S<147>,                    // list the matches to watch
                               S<148, Blob<16>>,          // the map is loaded: zeros
                               S<149, U8, U8>,            // ready: two languages
                               S<150, Bytes<112>>,        // which maps have an up-to-date file list, as bits
                               S<151, U16>,               // the file list of a map
                               S<152, U8>,                // the first language has changed
                               S<153, U8>,                // the second language has changed
                               S<154, U32, U16, U8>>;     // list a tournament's players: tournament, row, value

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void MsMsgSend(const Values&... values) {
    MsgSend<MsgTable::MissionSends, Id>(GcGetGameConn(), values...);
}
