// How many districts a map has in each language of a region, as last reported by the login server. The client asks for
// them at most every 30 seconds.
#pragma once

#include "Engine/Frame/FrNotice.h"

void UiDistrictCountsCreate();
void UiDistrictCountsDestroy();
void UiDistrictCountsClear();  // call this when a different account logs in
void UiDistrictCountsPurge();  // forgets counts that are older than five minutes

enum class UiMapDistrictCountState : uint32_t {
    kUnknown,  // not requested, or not answered yet
    kFresh,    // at most 30 seconds old
    kOld,
};
UiMapDistrictCountState UiDistrictCountsQuery(uint32_t map, int32_t region);
void UiDistrictCountsRequest(uint32_t map, int32_t region);
uint32_t UiDistrictCountsGet(uint32_t map, int32_t region, uint32_t language);  // only after UiDistrictCountsRequest

struct UiDistrictCountsKey {
    uint32_t map;
    int32_t region;
    auto operator<=>(const UiDistrictCountsKey&) const = default;
};
constexpr UiEventCode<UiDistrictCountsKey> kUiMapDistrictCountArrived{0x1000016C};  // also when the request has failed
