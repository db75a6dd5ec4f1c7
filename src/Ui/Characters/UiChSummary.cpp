#include "Ui/Characters/UiChSummary.h"

#include <algorithm>

#include "Base/rtl/ByteCursor.h"

std::optional<UiChSummary> UiChSummaryRead(const GcCharacterInfo& character) {
    ByteCursor bytes = {character.summary.data(), std::min<size_t>(character.summarySize, character.summary.size())};
    constexpr uint16_t kVersion = 6;
    constexpr uint8_t kMostItems = 5;
#pragma pack(push, 1)
    struct Record {
        uint16_t version;
        uint16_t map;
        uint32_t district;
        uint32_t appearance;
        uint8_t guild[16];
        uint32_t bits;
        uint8_t itemCount;
        uint32_t reserved;
    } record;
    struct Item {
        uint16_t id;
        uint16_t dye;
        uint8_t color;
    };
#pragma pack(pop)
    if (!ByteCursorTake(bytes, record) || record.version != kVersion || record.itemCount > kMostItems ||
        bytes.size() < record.itemCount * sizeof(Item))
        return {};
    const uint32_t bits = record.bits;
    return UiChSummary{.appearance = record.appearance,
                       .chapter = bits & 15,
                       .level = bits >> 4 & 31,
                       .secondProfession = bits >> 10 & 15,
                       .isForArena = (bits >> 9 & 1) != 0};
}
