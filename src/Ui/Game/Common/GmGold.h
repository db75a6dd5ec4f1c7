// Money is one amount of gold, shown as platinum, a thousand each, and the rest.
#pragma once

#include "Engine/Controls/CtlApi.h"

constexpr uint32_t kGoldPerPlatinum = 1000, kMostCarriedGold = 100'000, kMostStoredGold = 1'000'000;

// What an amount is for: a style of the entry below, and of the dialog in GmSplit.h.
enum GmGoldMode : uint32_t { kGmGoldDeposit = 0x400, kGmGoldWithdraw = 0x800, kGmGoldCarried = 0x1000 };
uint32_t GmGoldGetLimit(GmGoldMode mode);  // the most that it can be now

// An amount to be read, with coins that can be dragged.
FrameProcedure GmGoldProc;
enum GmGoldStyle : uint32_t {
    kGmGoldIsLeft = 0x400,
    kGmGoldKeepsPlatinum = 0x800,  // also when there is none
    kGmGoldStaysPut = 0x1000,      // can't be dragged
    kGmGoldShowsCarried = 0x2000,
    kGmGoldShowsStored = 0x4000,
    kGmGoldIsPrice = 0x8000,        // red while the character carries less,
    kGmGoldIsPriceOfAll = 0x10000,  // or has less together with the storage
    kGmGoldIsEach = 0x20000,        // gold alone, and a word behind it
};
constexpr uint32_t kGmGoldDragEnded = 6;  // notified; data: FrameDragMsg
constexpr CtlMessage<void(uint32_t)> GmGoldSetAmount{64};

// An amount to be typed. With a mode, its maximum follows the player's gold.
FrameProcedure GmGoldEditProc;
enum GmGoldEditNotify : uint32_t {
    kGmGoldChanged = 6,         // by the player or by a limit; data: the value
    kGmGoldMaximumChanged = 7,  // data: the maximum
    kGmGoldIsShort = 8,         // the maximum is below the minimum
};
constexpr CtlMessage<void(bool)> GmGoldEditSetTracking{64};
constexpr CtlMessage<uint32_t()> GmGoldEditGetValue{65}, GmGoldEditGetMaximum{66};
constexpr CtlMessage<void(uint32_t)> GmGoldEditSetValue{67};  // this and the next tell nobody
constexpr CtlMessage<void()> GmGoldEditSetToMaximum{68};
constexpr CtlMessage<void(uint32_t)> GmGoldEditSetMaximum{69}, GmGoldEditSetMinimum{70};
