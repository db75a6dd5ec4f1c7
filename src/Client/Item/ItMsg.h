// The messages about items, bags and gold that the client sends to the game server. The comments name the fields.
#pragma once

#include "Net/Client/GameMsg.h"

enum ItSend : uint16_t {
    kItSendBookAction = 104,
    kItSendBookPut = 105,
    kItSendBookTake = 106,
    kItSendDestroy = 108,
    kItSendDye = 109,
    kItSendEquipBag = 110,
    kItSendUseOn = 111,
    kItSendTome = 112,
    kItSendUse = 115,
    kItSendMove = 117,
    kItSendAcceptAll = 118,
    kItSendSwapBags = 119,
    kItSendSplit = 120,
    kItSendSalvage = 122,
    kItSendSalvageCancel = 123,
    kItSendSalvageFinish = 124,
    kItSendSalvageMaterials = 125,
    kItSendSalvageUpgrade = 126,
    kItSendGold = 127,
    kItSendUnequipBag = 128,
    kItSendUseFromBag = 129,
    kItSendUpgradeApply = 130,
    kItSendUpgrade = 131,
    kItSendUpgradeCancel = 132,
    kItSendUpgradeConfirm = 133,
    kItSendDyePreview = 135,
    kItSendListPvp = 136,
    kItSendOrderPvp = 137,
};

namespace MsgTable {

using ItemSends =
    SendTable<S<kItSendBookAction, U32>,                          // book
              S<kItSendBookPut, U32, U32, U8>,                    // book, item, page
              S<kItSendBookTake, U32, U8, U16, U8>,               // book, page, bag, slot
              S<kItSendDestroy, U32>,                             // item
              S<kItSendDye, U32, U32s<4>>,                        // item, dyes
              S<kItSendEquipBag, U32, U8>,                        // item, position from 1
              S<kItSendUseOn, U32, U32>,                          // item, target
              S<kItSendTome, U32, U32>,                           // tome, skill
              S<kItSendUse, U32>,                                 // item
              S<kItSendMove, U32, U16, U8>,                       // item, bag, slot
              S<kItSendAcceptAll, U16>,                           // bag
              S<kItSendSwapBags, U8, U8>,                         // positions
              S<kItSendSplit, U32, U32, U16, U8>,                 // item, quantity, bag, slot
              S<kItSendSalvage, U16, U32, U32>,                   // owner, kit, item
              S<kItSendSalvageCancel>,                            //
              S<kItSendSalvageFinish>,                            //
              S<kItSendSalvageMaterials>,                         //
              S<kItSendSalvageUpgrade, U8>,                       // which upgrade
              S<kItSendGold, U32, U32>,                           // carried, stored
              S<kItSendUnequipBag, U32, U16, U8>,                 // item, bag, slot from 1
              S<kItSendUseFromBag, U32>,                          // item
              S<kItSendUpgradeApply, U8, U32>,                    // kind, item
              S<kItSendUpgrade, U16, U32>,                        // owner, item
              S<kItSendUpgradeCancel>,                            //
              S<kItSendUpgradeConfirm>,                           //
              S<kItSendDyePreview, U8, U8>,                       // slot, dye
              S<kItSendListPvp, U16>,                             // owner
              S<kItSendOrderPvp, U16, U16, U16s<4>, U8, U8, U8>,  // owner, item, upgrades, dye, slot, option
              // The servers know these messages, but the client never sends them.
              S<107, U16>, S<113, U32, U32>, S<114, U32, U32>, S<116, U8, Repeat<6, U8, U32>>, S<134, U8>,
              S<138, U8, U8, U8>>;

}  // namespace MsgTable

template <ItSend Id, class... Values>
void ItMsgSend(const Values&... values) {
    GameMsgSend<MsgTable::ItemSends, Id>(values...);
}
