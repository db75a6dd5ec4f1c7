// Money is a single amount of gold. It is shown as platinum, worth 1000 gold each, and the remaining gold.
#pragma once

#include "Engine/Controls/CtlApi.h"

constexpr uint32_t kGoldPerPlatinum = 1000, kMostCarriedGold = 100'000, kMostStoredGold = 1'000'000;

// What an amount is for. A style of GmGoldEditProc below, and of the dialog in GmSplit.h.
enum GmGoldMode : uint32_t { kGmGoldDeposit = 0x400, kGmGoldWithdraw = 0x800, kGmGoldCarried = 0x1000 };
uint32_t GmGoldGetAvailable(GmGoldMode mode);  // the largest amount that is possible now

// Shows an amount, with coins that can be dragged.
FrameProcedure GmGoldProc;
enum GmGoldStyle : uint32_t {
    kGmGoldIsLeft = 0x400,         // aligned to the left side of the frame
    kGmGoldKeepsPlatinum = 0x800,  // shows platinum even if there is none
    kGmGoldStaysPut = 0x1000,      // can't be dragged
    kGmGoldShowsCarried = 0x2000,
    kGmGoldShowsStored = 0x4000,
    kGmGoldIsPrice = 0x8000,        // red if the character carries too little
    kGmGoldIsPriceOfAll = 0x10000,  // red if character and storage together have too little
    kGmGoldIsEach = 0x20000,        // the price of one item: only gold, followed by "each"
};
constexpr uint32_t kGmGoldDragEnded = 6;  // a notification; data: FrameDragMsg
constexpr CtlMessage<void(uint32_t)> GmGoldSetAmount{64};

// An edit box for an amount. With a GmGoldMode as its style, the maximum follows the player's gold.
FrameProcedure GmGoldEditProc;
enum GmGoldEditNotify : uint32_t {
    kGmGoldEditChanged = 6,     // by the player or by a limit; data: the value
    kGmGoldMaximumChanged = 7,  // data: the maximum
    kGmGoldIsShort = 8,         // the maximum is below the minimum
};
constexpr CtlMessage<void(bool)> GmGoldEditSetTracking{64};  // whether the maximum follows the player's gold
constexpr CtlMessage<uint32_t()> GmGoldEditGetValue{65}, GmGoldEditGetMaximum{66};
constexpr CtlMessage<void(uint32_t)> GmGoldEditSetValue{67};  // doesn't notify the parent
constexpr CtlMessage<void()> GmGoldEditSetToMaximum{68};      // doesn't notify the parent
constexpr CtlMessage<void(uint32_t)> GmGoldEditSetMaximum{69}, GmGoldEditSetMinimum{70};
