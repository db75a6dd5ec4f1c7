// What the client tells the game server about parties.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using PartySends = SendTable<S<156>,                        // look at battles
                             S<157>,                        // stop looking at battles
                             S<158>,                        // which missions there are
                             S<159, U8>,                    // the party's option
                             S<160, U16>,                   // accept an invitation: party
                             S<161, U16>,                   // take an invitation back: party
                             S<162, U16>,                   // decline an invitation: party
                             S<163, U16>,                   // add a henchman
                             S<164, U16>,                   // invite a player
                             S<165, Str<20>>,               // invite a player by name
                             S<166>,                        // leave the party
                             S<167>,                        // cancel the entry
                             S<168, U8, Str<64>>,           // enter a battle: index, text
                             S<169, U8>,                    // enter the mission: value
                             S<170, U16, U32, U8>,          // enter a mission: map, value, value
                             S<171>,                        // enter the mission that was offered
                             S<172, U16>,                   // dismiss a henchman
                             S<173, U16>,                   // dismiss a player
                             S<174, U8, Str<32>, U16>,      // search for a party: category, text, entry
                             S<175>,                        // end the search
                             S<176, U16>,                   // link to a search
                             S<177, U16>,                   // end that link
                             S<178, U8>,                    // the search's category
                             S<179, U8>,                    // the own player's second flag
                             S<180, Blob<16>, U8>,          // travel to a guild's hall: key, value
                             S<181, U16, U8, U16, U8, U8>,  // travel: map, region, district, language, value
                             S<182, U8>>;                   // travel to the usual place: value

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void PyMsgSend(const Values&... values) {
    MsgSend<MsgTable::PartySends, Id>(GcGetGameConn(), values...);
}
