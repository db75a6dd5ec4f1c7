// Where the character travels, and which server arranges it.
#pragma once

#include <optional>

#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliSummary.h"

struct UiTravelRequest {
    enum Kind { kToHall, kToMap, kHome };  // kHome leaves the destination to the servers
    static constexpr uint32_t kAnyLanguage = uint32_t(-1);
    bool operator==(const UiTravelRequest&) const = default;

    Kind kind = kToMap;
    uint32_t map = 0;
    int32_t region = kGcCurrentRegion;
    uint32_t language = kAnyLanguage;
    uint32_t district = 0;  // 0: any
    GcId guild = {};
};

// The destination of the "Play" button: where the character was last. Map 0 leaves the choice to the servers.
UiTravelRequest UiTravelForCharacter(const std::optional<MsCharacterSummary>& summary);
UiTravelRequest UiTravelDropUnreachableMap(UiTravelRequest request);  // returns map 0 if the map can't be reached

bool UiTravelNeedsLoginServer();  // false: the game server moves the whole party
void UiTravelByLoginServer(const UiTravelRequest& request);
void UiTravelWithParty(const UiTravelRequest& request, bool asksFirst);

void UiRememberDistrict();  // stores the current district as a preference, for UiTravelForCharacter
