#include "Net/Client/ItMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<310, Drop, U32, U16, U32>,                              // an item's timer: item, effect, seconds as a float
    R<311, Drop, U32>,                                        // the book closes: sound
    R<312, Drop, U32, U32>,                                   // a book opens: two values
    R<313, Drop, Entry, U8, Str<8>, Str<8>, Str<8>, Str<8>>,  // texts for item names: row, column, texts
    R<314, Drop, U32, U32>,                                   // how many of an item: item, count
    R<315, Drop, U32, Str<32>>,                               // an item's own text
    R<316, Drop, U32, U32>,                                   // an item needs a file
    R<317, Drop, U8, U32>,                                    // a weapon set: kind, set
    R<318, Drop, U32, U16, U8>,                               // no known effect
    R<319, Drop, U16, U32, U16, U8>,                          // an item is in a bag: owner, item, bag, slot
    R<320, Drop, U16, U8, U8, U16, U8, U32>,                  // a bag: owner, kind, place, bag, slots, item
    R<321, Drop, U16, U32>,                                   // money comes in: owner, amount
    R<322, Drop, U16, U32>,                                   // money goes into storage: owner, amount
    R<323, Drop, U16>,                                        // an inventory is gone
    R<324, Drop, U16, U16>,                                   // a bag is packed tight
    R<325, Drop, U16, U8>,                                    // an inventory: owner, someone else's
    R<326, Drop, U16>,                                        // an inventory is closed
    R<327, Drop, U16, U8, U16, U8, U32>,                      // an item becomes a bag: owner, place, bag, slots, item
    R<328, Drop, U16, U8, U32, U32>,                          // a weapon set: owner, set, main hand, off hand
    R<329, Drop, U16, U8>,                                    // the weapon set in use
    R<330, Drop, U16, U16, U8>,                               // a bag's size: owner, bag, slots
    R<332, Drop, U16, U32, U16, U8>,                          // an item moves: owner, item, bag, slot
    R<333, Drop, U16, U8, U8>,                                // two bags change places
    R<334, Drop, U16, U32>,                                   // an item leaves its bag
    R<335, Drop, U16, U16>,                                   // a bag is taken off
    R<336, Drop, U16, U32>,                                   // money is spent: owner, amount
    R<337, Drop, U16, U32>,                                   // money leaves storage: owner, amount
    R<338, Drop, U16, U32>,                                   // the item in the hands
    R<339, Drop, U16, U32, U32>,                              // two items change places
    R<341, Drop, U16, U32, U16, U8>,                          // a bag becomes an item again: owner, item, bag, slot
    R<342, Drop, U32, U8, U8>,                                // a tome opens: item, two values
    R<343, Drop, U32, U32>,                                   // an item's extra value
    R<344, Drop, U32>,                                        // an item has no extra value
    R<345, Drop, U32, U32, U32, U32>,                         // an offer on the market: item, two values, age
    R<346, Drop, U8, U8>,                                     // the offers make up a list: list, value
    R<347, Drop, U32, U16>,                                   // an item lies in the world: item, agent
    R<348, Drop, U32, U8>,                                    // an item's group
    R<349, Drop, U32, U32>,                                   // an item has changed: item, twice
    R<350, Drop, U16, Repeat<7, U8, U16, U8, U16, U16, U16, U16>>,  // equipment for players' fights, by slot
    R<351, Drop, U32, U32>,                                         // an item is replaced: old, new
    R<352, Drop, U32, U32, U8, U8, U16, U16, U8, U32, U32>,         // an item: id, file, type, looks, flags and value
    R<353, Drop, U32, U32, U8, U8, U16, U16, U8, U32, U32>,         // the same, in place of an older one
    R<354, Drop, U32, U32, U32, Str<64>, Repeat<64, U32>>,  // an item's details: id, key, count, name, modifiers
    R<355, Drop, U32, U32, U8, U8, U16, U16, U8, U32, U32, U32, U32, Str<64>, Repeat<64, U32>>,  // an item in full
    R<356, Drop, U32, U32, U8, U8, U16, U16, U8, U32, U32, U32, U32, Str<64>, Repeat<64, U32>>,  // the same anew
    R<357, Drop, U16, U32, U32s<3>>,  // how to salvage: value, item, what it gives
    R<358, Drop>,                     // nothing more to salvage
    R<359, Drop>,                     // no known effect
    R<360, Drop>,                     // the salvage goes on
    R<361, Drop, U8>,                 // the salvage goes on: value
    R<362, Drop, U16, U16>,           // an agent shows an item: value, agent
    R<363, Drop, U8, U32>,            // the upgrade window opens: two values
    R<364, Drop, U16, U32, U32s<3>>,  // an upgrade: value, item, values
    R<365, Drop>,                     // the upgrade window closes
    R<366, Drop>,                     // no known effect
    R<367, Drop, U8>,                 // no known effect: value
};

}  // namespace

void ItMsgRegister() { MsgChannelRegister(kGameChannel, ItemSends::kRows, kReceives); }
