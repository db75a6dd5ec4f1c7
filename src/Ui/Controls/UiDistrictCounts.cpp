#include "Ui/Controls/UiDistrictCounts.h"

#include <map>
#include <optional>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Client/Posted.h"

namespace {

constexpr uint32_t kFreshSeconds = 30, kKeptSeconds = 300;

struct Entry {
    bool IsOlderThan(uint32_t seconds) const { return answeredAt && (TimeGetMs() - *answeredAt) / 1000 > seconds; }

    decltype(GcDistrictCountsResult::counts) counts = {};
    bool isPending = false;
    std::optional<uint32_t> answeredAt;
};
std::optional<std::map<UiDistrictCountsKey, Entry>> s_entries;

void OnPosted(const EvtInfo&, const void* data) {
    const Posted posted(data);
    if (posted.Kind() != GcPosted::kDistrictCounts) return;
    const auto answer = posted.As<GcDistrictCountsResult>();
    const UiDistrictCountsKey key = {answer.mapId, answer.region};
    const auto found = s_entries->find(key);
    if (found == s_entries->end()) return;
    Entry& entry = found->second;
    if (answer.result == 0) entry.counts = answer.counts;
    entry.isPending = false;
    entry.answeredAt = TimeGetMs();
    FrameBroadcast(kUiMapDistrictCountArrived, key);
}

}  // namespace

void UiDistrictCountsCreate() {
    EdCheck(!s_entries);
    s_entries.emplace();
    EvtHandlerAdd(EvtType::kMessage, OnPosted);
}

void UiDistrictCountsDestroy() {
    EdCheck(s_entries.has_value());
    EvtHandlerRemove(EvtType::kMessage, OnPosted);
    s_entries.reset();
}

void UiDistrictCountsClear() { s_entries->clear(); }

void UiDistrictCountsPurge() {
    std::erase_if(*s_entries, [](const auto& entry) { return entry.second.IsOlderThan(kKeptSeconds); });
}

UiMapDistrictCountState UiDistrictCountsQuery(uint32_t map, int32_t region) {
    const auto found = s_entries->find({map, region});
    if (found == s_entries->end() || !found->second.answeredAt) return UiMapDistrictCountState::kUnknown;
    return found->second.IsOlderThan(kFreshSeconds) ? UiMapDistrictCountState::kOld : UiMapDistrictCountState::kFresh;
}

void UiDistrictCountsRequest(uint32_t map, int32_t region) {
    constexpr bool kNotField = false;  // only towns have districts
    Entry& entry = (*s_entries)[{map, region}];
    if (entry.isPending || (entry.answeredAt && !entry.IsOlderThan(kFreshSeconds))) return;
    if (!GcIsLoggedIn()) GcLoginStart({});  // repeats the last login
    GcDistrictCounts(MsCliRequestKindForMap(map, kNotField), map, region);
    entry.isPending = true;
}

uint32_t UiDistrictCountsGet(uint32_t map, int32_t region, uint32_t language) {
    const auto found = s_entries->find({map, region});
    EdCheck(found != s_entries->end() && language < found->second.counts.size());
    return found->second.counts[language];
}
