#include "Ui/Characters/UiChSummary.h"

#include <algorithm>
#include <cstring>

#include "Client/CharLooks.h"
#include "Const/ConstMission.h"

std::optional<UiChSummary> UiChSummaryRead(std::span<const uint8_t> bytes) {
    constexpr size_t kOnlyLooks = 8;            // the appearance, and four bytes that aren't used
    constexpr uint32_t kNewcomer = 0x6E657762;  // `serverValue` for characters that were never played
    UiChSummary summary;
    const bool hasOnlyLooks = bytes.size() == kOnlyLooks, isEmpty = bytes.size() == 1 && bytes[0] == 0;
    if (hasOnlyLooks || isEmpty) {
        if (hasOnlyLooks) std::memcpy(&summary.appearance, bytes.data(), sizeof summary.appearance);
        if (!ProfessionAndCampaignExist(summary.appearance)) return {};
        summary.serverValue = kNewcomer;
        summary.isIncomplete = true;
        return summary;
    }
    const std::optional<MsCharacterSummary> read = MsCliSummaryRead(bytes, &summary.isIncomplete);
    if (!read || !ProfessionAndCampaignExist(read->appearance)) return {};
    static_cast<MsCharacterSummary&>(summary) = *read;
    return summary;
}

std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character) {
    return UiChSummaryRead(
        {character.summary.data(), std::min<size_t>(character.summarySize, character.summary.size())});
}

bool UiChSummaryUpdate(UiChSummary& summary, const MsCharacterSummary& now, bool updatesMap) {
    UiChSummary next = {now};
    if (!updatesMap || (now.map < kConstMaps && ConstMissionGet(now.map).flags & kMapIsNotRemembered)) {
        next.map = summary.map;
        next.serverValue = summary.serverValue;
        next.guild = summary.guild;
    }
    if (next.isForArena && next.campaign == 1) next.campaign = 0;  // for the arenas, 1 also means none
    const bool hasChanged = summary.isIncomplete || static_cast<const MsCharacterSummary&>(next) != summary;
    summary = next;
    return hasChanged;
}
