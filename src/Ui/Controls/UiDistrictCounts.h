// How many districts a map has in each language of a region, as the login server last told. It is asked at most every
// 30 seconds.
#pragma once

#include "Engine/Frame/FrNotice.h"

void UiDistrictCountsCreate();
void UiDistrictCountsDestroy();
void UiDistrictCountsClear();  // another account has logged in
void UiDistrictCountsPurge();  // what is older than five minutes

enum class UiDistrictCountsState : uint32_t {
    kUnknown,
    kFresh,  // or on their way
    kOld,
};
UiDistrictCountsState UiDistrictCountsQuery(uint32_t map, int32_t region);
void UiDistrictCountsRequest(uint32_t map, int32_t region);
uint32_t UiDistrictCountsGet(uint32_t map, int32_t region, uint32_t language);  // of those that were requested

struct UiDistrictCountsKey {
    uint32_t map;
    int32_t region;
    auto operator<=>(const UiDistrictCountsKey&) const = default;
};
constexpr UiEventCode<UiDistrictCountsKey> kUiDistrictCountsArrived{0x1000016C};  // also when the request has failed
