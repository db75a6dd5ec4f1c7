// The windows for trading with another player. GmTradeRules.h decides what happens; these only show it.
#pragma once

#include <span>

#include "Client/Trade/TrdCli.h"
#include "Engine/Controls/CtlApi.h"

// The trade window. If the partner asked for the trade, it begins as a small prompt. The creation parameter points to a
// TrdOpened.
FrameProcedure GmTradeProc;
enum GmTradeNotify : uint32_t {
    kGmTradeEnded = 6,   // not sent if the trade ends at the prompt
    kGmTradeViewed = 7,  // the player has accepted the prompt, and sees the offers
};
constexpr CtlMessage<void()> GmTradeView{64};  // accepts the prompt for the player
constexpr CtlMessage<bool()> GmTradeIsViewed{65};
constexpr CtlMessage<uint32_t()> GmTradeGetPartner{66};

// The items of one side: seven slots below a heading.
FrameProcedure GmTradeCartProc;
constexpr uint32_t kGmCartIsPartners = 0x400;  // a style: the cart is locked, and only its parent removes items
enum GmTradeCartNotify : uint32_t {            // data: TrdOffer::Item
    kGmCartAdded = 6,                          // by the player; the parent answers with GmCartConfirm or GmCartReject
    kGmCartRemoved = 7,
};
constexpr CtlMessage<void(TrdOffer::Item)> GmCartAdd{64};
constexpr CtlMessage<void()> GmCartConfirm{65}, GmCartClear{66}, GmCartReject{67};
// The player can't change a locked cart. Nothing changes a frozen cart, not even an item that leaves the bags.
constexpr CtlMessage<void(bool)> GmCartSetLocked{68};
constexpr CtlMessage<void(bool)> GmCartSetFrozen{69};
constexpr CtlMessage<void(std::span<const TrdOffer::Item>)> GmCartSetItems{70};  // doesn't notify the parent

// The button that drops the bundle in the character's hands. It is visible only while there is one.
FrameProcedure GmDropBundleProc;
