// Templates: builds that players save and pass on as short codes, in files and in the chat.
//
//     OQITE5aaRKAQAYA4fAgA9JqGAAA      two professions, three attributes, seven skills
//
// A code may come from anybody, so its values are checked against the tables. A code ends at the first character that
// isn't used in codes.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

struct SkillTemplate {
    struct Attribute {
        uint32_t id, rank;
        bool operator==(const Attribute&) const = default;
    };
    bool operator==(const SkillTemplate&) const = default;

    uint32_t primary = 0;
    uint32_t secondary = 0;               // 0: none
    std::vector<Attribute> attributes;    // up to 11
    std::array<uint32_t, 8> skills = {};  // 0: an empty slot
};

struct EquipmentTemplate {
    struct Item {
        uint32_t slot, id;  // `id` is a row of the PvP items
        uint32_t dye;
        std::vector<uint32_t> upgrades;  // up to 3
        bool operator==(const Item&) const = default;
    };
    bool operator==(const EquipmentTemplate&) const = default;

    std::vector<Item> items;  // up to 7
};

enum class TemplateKind : uint32_t { kSkills, kEquipment, kNone };
TemplateKind AcctCliTemplateCheckCode(std::u16string_view code);

std::optional<SkillTemplate> AcctCliSkillsFromText(std::u16string_view code);
std::optional<EquipmentTemplate> AcctCliEquipmentFromText(std::u16string_view code);

// Returns the code of a build. A number that is out of range is fatal.
std::u16string AcctCliSkillsToText(const SkillTemplate& build);
std::u16string AcctCliEquipmentToText(const EquipmentTemplate& build);

// Whether any attribute or skill belongs to the second profession.
bool AcctCliSkillsUsesSecondary(const SkillTemplate& build);
// Removes the second profession if the build doesn't use it. Returns whether the build uses it.
bool AcctCliSkillsClearUnusedSecondary(SkillTemplate& build);
