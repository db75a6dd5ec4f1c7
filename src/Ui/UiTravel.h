// Where the character goes, and by which server.
#pragma once

#include <optional>

#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliSummary.h"

struct UiTravelRequest {
    enum Kind { kToHall, kToMap, kHome };
    static constexpr uint32_t kAnyLanguage = uint32_t(-1);
    bool operator==(const UiTravelRequest&) const = default;

    Kind kind = kToMap;
    uint32_t map = 0;
    int32_t region = kGcCurrentRegion;
    uint32_t language = kAnyLanguage;
    uint32_t district = 0;  // any
    GcId guild = {};
};

// Where "Play" leads: back to where the character was. Map 0 leaves the choice to the servers.
UiTravelRequest UiTravelForCharacter(const std::optional<MsSummary>& summary);
UiTravelRequest UiTravelToKnownMap(UiTravelRequest request);  // or to map 0, if no way leads there

bool UiTravelNeedsLoginServer();  // if not, the game server moves the whole party
void UiTravelByLoginServer(const UiTravelRequest& request);
void UiTravelWithParty(const UiTravelRequest& request, bool asksFirst);

void UiRememberDistrict();  // that the player is in, for the next time
