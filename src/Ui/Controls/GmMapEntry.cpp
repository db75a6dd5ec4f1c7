#include "Ui/Controls/GmMapEntry.h"

#include "Client/Char/ChCliProgress.h"
#include "Const/ConstMission.h"

namespace {

// kFinalMission opens when the three missions before it are done.
constexpr uint32_t kFinalMission = 38, kMissionsBefore[] = {116, 117, 118};

bool HasDone(uint32_t map) { return ChCliGetMapGoalBits().Get(map) || ChCliGetMapHardGoalBits().Get(map); }

}  // namespace

uint32_t GmMapGetEntryKind(uint32_t map) {
    constexpr uint32_t kOpenFinalMission = 5;  // a type that MapType doesn't name
    if (map >= kConstMaps) return 0;
    if (map == kFinalMission)
        return std::ranges::all_of(kMissionsBefore, HasDone) ? kOpenFinalMission : kGmMapTypeClosed;
    const MapRecord& record = ConstMissionGet(map);
    const bool isInThirdCampaign =
        record.regionKind == kRegionOfThirdCampaign || record.regionKind == kRegionRestOfThirdCampaign;
    const bool opensByQuest =
        isInThirdCampaign && record.flags & kMapOpensByQuest && record.unlockBit != MapRecord::kAlwaysUnlocked;
    // A map whose goal or bonus has been reached stays open, even without its quest.
    const bool isClosed = opensByQuest && !ChCliMapBitsGet(map) && !ChCliGetQuestDoneBits().Get(record.unlockBit);
    return isClosed ? kGmMapTypeClosed : record.type;
}
