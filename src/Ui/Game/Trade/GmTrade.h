// Trading with another player. GmTradeRules.h decides what happens; these only show it.
#pragma once

#include <span>

#include "Client/Trade/TrdCli.h"
#include "Engine/Controls/CtlApi.h"

// At first a small prompt, if it is the partner who asks. The create parameter points to a TrdOpened.
FrameProcedure GmTradeProc;
enum GmTradeNotify : uint32_t {
    kGmTradeEnded = 6,  // one that was more than a prompt
    kGmTradeViewed = 7,
};
constexpr CtlMessage<void()> GmTradeView{64};
constexpr CtlMessage<bool()> GmTradeIsViewed{65};
constexpr CtlMessage<uint32_t()> GmTradeGetPartner{66};

// The items of one side: seven slots below a line that names them.
FrameProcedure GmTradeCartProc;
constexpr uint32_t kGmCartIsPartners = 0x400;  // a style: it is locked, and only its parent takes anything out
enum GmTradeCartNotify : uint32_t {            // data: TrdOffer::Item
    kGmCartAdded = 6,                          // by the player; the parent confirms or rejects it
    kGmCartRemoved = 7,
};
constexpr CtlMessage<void(TrdOffer::Item)> GmCartAdd{64};
constexpr CtlMessage<void()> GmCartConfirm{65}, GmCartClear{66}, GmCartReject{67};
constexpr CtlMessage<void(bool)> GmCartSetLocked{68};                            // for the player
constexpr CtlMessage<void(bool)> GmCartSetFrozen{69};                            // also for items that leave the bags
constexpr CtlMessage<void(std::span<const TrdOffer::Item>)> GmCartSetItems{70};  // tells nobody

// The button that drops what the character carries in both hands. It is there only then.
FrameProcedure GmBundleProc;
