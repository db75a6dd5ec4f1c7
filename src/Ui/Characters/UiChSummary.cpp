#include "Ui/Characters/UiChSummary.h"

#include <algorithm>

std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character) {
    const size_t size = std::min<size_t>(character.summarySize, character.summary.size());
    const std::optional<MsSummary> summary = MsCliSummaryRead({character.summary.data(), size});
    if (!summary) return {};
    return UiChSummary{*summary};
}
