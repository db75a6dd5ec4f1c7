#include "Ui/UiTravel.h"

#include "Client/Party/PyCli.h"
#include "Net/Client/District.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"

namespace {

constexpr PrefValue kLastLanguage = kPrefDistrictLastVisitedLanguage, kLastRegion = kPrefDistrictLastVisitedRegion;

bool IsRegion(int32_t region) { return region == kGcAnyRegion || (region >= 0 && region < kDistrictRegions); }

uint32_t LanguageIn(int32_t region, uint32_t language) {
    return uint32_t(DistrictLanguageForRegion(region, OsLanguage(language)));
}
bool IsSpoken(int32_t region, uint32_t language) {
    return language < uint32_t(OsLanguage::kCount) && LanguageIn(region, language) == language;
}

uint32_t RequestKindFor(uint32_t map) { return MsCliRequestKindForMap(map, MapTypeIsField(ConstMissionGet(map).type)); }

// The district that the player visited last, or the closest match on this map.
UiTravelRequest UiChooseDistrict(uint32_t map) {
    auto region = int32_t(PrefGetValue(kLastRegion));
    if (!IsRegion(region)) region = GcGetCurrentRegion();
    if (!IsRegion(region)) region = GcGetHomeRegion();
    uint32_t language = PrefGetValue(kLastLanguage);
    if (!IsSpoken(region, language)) language = uint32_t(MsCliGetDistrictLanguage());
    // Players of most regions share the districts of international maps.
    if (ConstMissionGet(map).type == kMapTypeInternational &&
        DistrictRegionsCompatible(GcGetHomeRegion(), kGcAnyRegion))
        region = kGcAnyRegion;
    return {.map = map, .region = region, .language = LanguageIn(region, language)};
}

}  // namespace

UiTravelRequest UiTravelForCharacter(const std::optional<MsCharacterSummary>& summary) {
    if (ParamGetFlag(kParamResetMap)) return {};
    if (const uint32_t map = ParamGetInt(kParamStartMap); map && map != kMapNone)
        return UiTravelDropUnreachableMap({.map = map});
    if (!summary) return {};
    if (summary->guild != GcId{}) return {.kind = UiTravelRequest::kToHall, .guild = summary->guild};
    if (summary->map >= kConstMaps) return {};
    const UiTravelRequest district = UiChooseDistrict(summary->map);
    const bool isOpen = DistrictRegionsCompatible(GcGetHomeRegion(), district.region);
    return UiTravelDropUnreachableMap(isOpen ? district : UiTravelRequest{.map = summary->map});
}

UiTravelRequest UiTravelDropUnreachableMap(UiTravelRequest request) {
    if (request.kind != UiTravelRequest::kToMap) return request;
    const bool hasWay = request.map < kConstMaps && RequestKindFor(request.map) != kRequestKindNone;
    return hasWay ? request : UiTravelRequest{};
}

bool UiTravelNeedsLoginServer() { return !MsCliHasJoinedGame() || MsCliIsObserving() || MsCliIsCreating(); }

void UiTravelByLoginServer(const UiTravelRequest& request) {
    if (request.kind == UiTravelRequest::kToHall) return MsCliRequestTravel(kRequestKindHall, request.guild);
    if (request.kind == UiTravelRequest::kHome) return MsCliRedirect(kRequestKindHome, 0);
    const UiTravelRequest checked = UiTravelDropUnreachableMap(request);
    const uint32_t requestKind = RequestKindFor(checked.map);
    if (requestKind == kRequestKindNone) return MsCliRedirect(kRequestKindHome, 0);
    MsCliRedirect(requestKind, checked.map, checked.region, checked.district, checked.language);
}

void UiTravelWithParty(const UiTravelRequest& request, bool asksFirst) {
    switch (request.kind) {
        case UiTravelRequest::kToHall: return PyCliTravelByKey(request.guild, asksFirst);
        case UiTravelRequest::kHome: return PyCliTravelDefault(asksFirst);
        case UiTravelRequest::kToMap:
            return PyCliTravelToMap(request.map, uint32_t(request.region), request.district, request.language,
                                    asksFirst);
    }
}

void UiRememberDistrict() {
    const uint32_t type = MsCliGetMapType();
    if (MsCliGetInstanceType() != kInstanceTown || type == kMapTypeGuildHall || type == kMapTypeInternational) return;
    const auto language = uint32_t(MsCliGetDistrictLanguage());
    const int32_t region = GcGetCurrentRegion();
    if (language >= kNoDistrictLanguage || !IsRegion(region)) return;
    PrefSetValue(kLastLanguage, language);
    PrefSetValue(kLastRegion, uint32_t(region));
    if (region == kGcAnyRegion) return;
    PrefSetValue(kPrefDistrictLastVisitedNonInternationalLanguage, language);
    PrefSetValue(kPrefDistrictLastVisitedNonInternationalRegion, uint32_t(region));
}
