#include "Client/Account/AcctTemplate.h"

#include <algorithm>
#include <bit>

#include "Base/rtl/BitStream.h"
#include "Client/CharData.h"
#include "Const/ConstChar.h"
#include "Const/ConstColor.h"
#include "Const/ConstItem.h"
#include "Const/ConstSkill.h"

namespace {

// Each letter carries six bits, the lowest first.
constexpr std::u16string_view kTemplateAlphabet = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// A code begins with its type. After types 14 and 15, a version follows. Older codes have no version: type 1 is
// equipment, and any other type stands for skills. Only AcctCliTemplateCheckCode tells these two apart:
// AcctCliSkillsFromText and AcctCliEquipmentFromText try to read any older code.
constexpr uint32_t kSkillType = 14, kEquipmentType = 15, kOldEquipmentType = 1, kVersion = 0;
constexpr uint32_t kMostAttributes = 11;
constexpr uint32_t kInvalidDye = 1;  // 0 stands for no dye, and the colours begin at 2

class CodeReader {
public:
    explicit CodeReader(std::u16string_view code) {
        BitWriter writer;
        BitWriterInit(writer, m_bytes);
        for (char16_t letter : code.substr(0, code.find_first_not_of(kTemplateAlphabet)))
            BitWriterWrite(writer, 6, uint32_t(kTemplateAlphabet.find(letter)));
        BitWriterFlush(writer);
        BitReaderInit(m_reader, m_bytes);
    }
    uint32_t Read(uint32_t bits) { return BitReaderRead(m_reader, bits); }
    bool IsShort() const { return m_reader.isError; }

private:
    Array<uint8_t> m_bytes;
    BitReader m_reader;
};

class CodeWriter {
public:
    explicit CodeWriter(uint32_t type) {
        BitWriterInit(m_writer, m_bytes);
        Write(4, type);
        Write(4, kVersion);
    }
    void Write(uint32_t bits, size_t value) { BitWriterWrite(m_writer, bits, uint32_t(value)); }
    std::u16string Finish() {
        BitWriterFlush(m_writer);
        BitReader reader;
        BitReaderInit(reader, m_bytes);
        std::u16string code;
        while (!BitReaderAtEnd(reader)) code += kTemplateAlphabet[BitReaderRead(reader, 6)];
        return code;
    }

private:
    Array<uint8_t> m_bytes;
    BitWriter m_writer;
};

// Whether the build can be written as a code.
bool IsInRange(const SkillTemplate& build) {
    return build.primary < kConstProfessions && build.secondary < kConstProfessions &&
           build.attributes.size() <= kMostAttributes && std::ranges::max(build.skills) < kConstSkills &&
           std::ranges::all_of(build.attributes, [](const SkillTemplate::Attribute& attribute) {
               return attribute.id < kConstAttributes && attribute.rank <= kAttribMaxRank;
           });
}

// Whether the build's professions allow its attributes and skills.
bool FitsItsProfessions(const SkillTemplate& build) {
    auto isOwn = [&](uint32_t profession) { return profession == build.primary || profession == build.secondary; };
    auto hasAttribute = [&](const SkillTemplate::Attribute& attribute) {
        const uint32_t profession = ConstAttribGetProfession(attribute.id);
        return ConstAttribIsPrimary(attribute.id) ? profession == build.primary : isOwn(profession);
    };
    auto hasSkill = [&](uint32_t id) {
        if (id == 0) return true;
        const SkillRecord& skill = ConstSkillGet(id);
        return skill.IsForPlayers() && (skill.profession == 0 || isOwn(skill.profession));
    };
    return build.primary != 0 && std::ranges::all_of(build.attributes, hasAttribute) &&
           std::ranges::all_of(build.skills, hasSkill);
}

// A code gives the width of its ids as the number of bits beyond the least width; for professions, half that number.
std::optional<SkillTemplate> ReadSkillTemplate(CodeReader& reader) {
    SkillTemplate build;
    const uint32_t professionBits = 2 * reader.Read(2) + 4;
    build.primary = reader.Read(professionBits);
    build.secondary = reader.Read(professionBits);
    build.attributes.resize(reader.Read(4));
    const uint32_t attributeBits = reader.Read(4) + 4;
    for (auto& attribute : build.attributes) {
        attribute.id = reader.Read(attributeBits);
        attribute.rank = reader.Read(4);
    }
    const uint32_t skillBits = reader.Read(4) + 8;
    for (uint32_t& skill : build.skills) skill = reader.Read(skillBits);
    if (reader.IsShort() || !IsInRange(build) || !FitsItsProfessions(build)) return {};
    return build;
}

std::optional<EquipmentTemplate> ReadEquipmentTemplate(CodeReader& reader) {
    EquipmentTemplate build;
    const uint32_t itemBits = reader.Read(4), upgradeBits = reader.Read(4);
    build.items.resize(reader.Read(3));
    for (EquipmentTemplate::Item& item : build.items) {
        item.slot = reader.Read(3);
        item.id = reader.Read(itemBits);
        item.upgrades.resize(reader.Read(2));
        item.dye = reader.Read(4);
        if (item.id >= kConstPvpItems || item.dye >= kConstDyes || item.dye == kInvalidDye) return {};
        for (uint32_t& upgrade : item.upgrades) {
            upgrade = reader.Read(upgradeBits);
            if (upgrade >= kConstPvpUpgrades) return {};
        }
    }
    if (reader.IsShort()) return {};
    return build;
}

// Returns how many bits a number up to `largest` needs, but at least `leastBits`.
uint32_t WidthFor(uint32_t largest, uint32_t leastBits) {
    return std::max(uint32_t(std::bit_width(largest)), leastBits);
}

}  // namespace

TemplateKind AcctCliTemplateCheckCode(std::u16string_view code) {
    const uint32_t type = CodeReader(code).Read(4);
    if (type == kEquipmentType || type == kOldEquipmentType)
        return AcctCliEquipmentFromText(code) ? TemplateKind::kEquipment : TemplateKind::kNone;
    return AcctCliSkillsFromText(code) ? TemplateKind::kSkills : TemplateKind::kNone;
}

std::optional<SkillTemplate> AcctCliSkillsFromText(std::u16string_view code) {
    CodeReader reader(code);
    const uint32_t type = reader.Read(4);
    if (type == kEquipmentType) return {};
    const uint32_t version = type == kSkillType ? reader.Read(4) : kVersion;
    if (version != kVersion) return {};
    return ReadSkillTemplate(reader);
}

std::optional<EquipmentTemplate> AcctCliEquipmentFromText(std::u16string_view code) {
    CodeReader reader(code);
    const uint32_t type = reader.Read(4);
    if (type == kSkillType) return {};
    const uint32_t version = type == kEquipmentType ? reader.Read(4) : kVersion;
    if (version != kVersion) return {};
    return ReadEquipmentTemplate(reader);
}

std::u16string AcctCliSkillsToText(const SkillTemplate& build) {
    EdCheck(IsInRange(build));
    CodeWriter writer(kSkillType);
    writer.Write(2, 0);  // 0: each profession takes four bits
    writer.Write(4, build.primary);
    writer.Write(4, build.secondary);

    uint32_t attributeBits = 4;
    for (const auto& attribute : build.attributes) attributeBits = WidthFor(attribute.id, attributeBits);
    writer.Write(4, build.attributes.size());
    writer.Write(4, attributeBits - 4);
    for (const auto& attribute : build.attributes) {
        writer.Write(attributeBits, attribute.id);
        writer.Write(4, attribute.rank);
    }

    const uint32_t skillBits = WidthFor(std::ranges::max(build.skills), 8);
    writer.Write(4, skillBits - 8);
    for (uint32_t skill : build.skills) writer.Write(skillBits, skill);
    return writer.Finish();
}

std::u16string AcctCliEquipmentToText(const EquipmentTemplate& build) {
    const uint32_t itemBits = WidthFor(kConstPvpItems - 1, 0), upgradeBits = WidthFor(kConstPvpUpgrades - 1, 0);
    CodeWriter writer(kEquipmentType);
    writer.Write(4, itemBits);
    writer.Write(4, upgradeBits);
    writer.Write(3, build.items.size());
    for (const EquipmentTemplate::Item& item : build.items) {
        writer.Write(3, item.slot);
        writer.Write(itemBits, item.id);
        writer.Write(2, item.upgrades.size());
        writer.Write(4, item.dye);
        for (uint32_t upgrade : item.upgrades) writer.Write(upgradeBits, upgrade);
    }
    return writer.Finish();
}

bool AcctCliSkillsUsesSecondary(const SkillTemplate& build) {
    if (build.secondary == 0) return false;
    for (const auto& attribute : build.attributes)
        if (attribute.id < kConstAttributes && ConstAttribGetProfession(attribute.id) == build.secondary) return true;
    return std::ranges::any_of(build.skills, [&](uint32_t id) {
        return id < kConstSkills && ConstSkillGet(id).profession == build.secondary;
    });
}

bool AcctCliSkillsClearUnusedSecondary(SkillTemplate& build) {
    const bool isUsed = AcctCliSkillsUsesSecondary(build);
    if (!isUsed) build.secondary = 0;
    return isUsed;
}
