// What a character was like when it was last played: bytes that the login server keeps for the character selection.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Net/Client/Gc.h"

struct MsCharacterSummary {
    static constexpr size_t kMostItems = 5;
    struct Item {
        uint16_t id, dye;
        uint8_t tint;
        bool operator==(const Item&) const = default;
    };
    bool operator==(const MsCharacterSummary&) const = default;

    uint32_t map = 0;
    uint32_t serverValue = 0;
    uint32_t appearance = 0;
    GcId guild = {};
    uint32_t campaign = 0;
    uint32_t level = 0;
    bool isForArena = false;  // created only to fight other players
    uint32_t secondProfession = 0;
    bool showsHeadgear = false;
    std::vector<Item> items;  // those that the character wears
};

// Numbers that are too large for their fields are truncated.
std::vector<uint8_t> MsCliSummaryWrite(const MsCharacterSummary& summary);
// Also reads older versions. `lacksCampaign` is set for a version without a campaign, which is then guessed.
std::optional<MsCharacterSummary> MsCliSummaryRead(std::span<const uint8_t> bytes, bool* lacksCampaign = nullptr);
