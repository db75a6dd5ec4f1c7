// What the client tells the game server about items, bags and money.
#pragma once

#include "Net/Client/GameMsg.h"

namespace MsgTable {

using ItemSends =
    SendTable<S<104, U32>,                            // a book's request: item
              S<105, U32, U32, U8>,                   // put an item into a book: book, item, page
              S<106, U32, U8, U16, U8>,               // take an item out of a book: book, page, bag, slot
              S<107, U16>,                            // never sent
              S<108, U32>,                            // destroy an item
              S<109, U32, U32s<4>>,                   // dye an item: item, dyes
              S<110, U32, U8>,                        // wear a bag: item, place from 1
              S<111, U32, U32>,                       // use an item on another
              S<112, U32, U32>,                       // answer a tome: item, value
              S<113, U32, U32>,                       // never sent
              S<114, U32, U32>,                       // never sent
              S<115, U32>,                            // use an item
              S<116, U8, Repeat<6, U8, U32>>,         // never sent
              S<117, U32, U16, U8>,                   // move an item: item, bag, slot
              S<118, U16>,                            // a request for the bag in place 6
              S<119, U8, U8>,                         // swap two bags
              S<120, U32, U32, U16, U8>,              // move some of an item: item, count, bag, slot
              S<122, U16, U32, U32>,                  // salvage an item: owner, kit, item
              S<123>,                                 // a choice of the salvage window
              S<124>,                                 // another
              S<125>,                                 // another
              S<126, U8>,                             // another: value
              S<127, U32, U32>,                       // move money: carried, stored
              S<128, U32, U16, U8>,                   // take a bag off: item, bag, slot from 1
              S<129, U32>,                            // a request of the bag window: item
              S<130, U8, U32>,                        // a request of the game view: kind, item
              S<131, U16, U32>,                       // a request of the game view: owner, item
              S<132>,                                 // a request of the upgrade window
              S<133>,                                 // a request of the equipment window
              S<134, U8>,                             // never sent
              S<135, U8, U8>,                         // dye a new character's clothes: slot, colour
              S<136, U16>,                            // list the equipment for fights between players
              S<137, U16, U16, U16s<4>, U8, U8, U8>,  // order such equipment: owner, item, upgrades, three values
              S<138, U8, U8, U8>>;                    // never sent

}  // namespace MsgTable

template <uint16_t Id, class... Values>
void ItMsgSend(const Values&... values) {
    MsgSend<MsgTable::ItemSends, Id>(GcGetGameConn(), values...);
}
