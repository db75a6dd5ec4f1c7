// The rules that sort skills into the groups of a list.
#include <cmath>

#include "Client/Char/ChCliSkills.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Controls/Skill/GmSk.h"

namespace {

SkGroupInfo InKeyOrder(uint32_t key, CodedString title) { return {key, key, title}; }

SkGroupInfo SkListGroupByAttribute(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextNoAttribute = 886;
    if (skill.attribute != kAttributeNone) return {skill.attribute, 0, GmSkGetAttributeLabel(skill.id)};
    if (skill.title != kTitleNone)  // the keys of titles follow those of attributes
        return {kAttributeNone + 1 + skill.title, 1, TextEncodeId(ConstTitleGet(skill.title))};
    return {kAttributeNone, 2, TextEncodeId(kTextNoAttribute)};
}

SkGroupInfo SkListGroupByChapter(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextAllChapters = 888;
    return InKeyOrder(skill.campaign,
                      TextEncodeId(skill.campaign ? ConstChapterGetNameText(skill.campaign) : kTextAllChapters));
}

SkGroupInfo SkListGroupByCost(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextFree = 892, kTextStrikes = 58915, kTextEnergy = 58916;
    constexpr uint32_t kFirstStrikesKey = 0x10000, kFirstEnergyKey = 0x20000;  // free skills come first
    if (const uint32_t energy = ConstSkillGetEnergyCost(skill.energyIndex))
        return InKeyOrder(kFirstEnergyKey + energy, TextEncodeFormat(kTextEnergy, {{kNum1, energy}}));
    if (const uint32_t strikes = GmSkGetStrikes(skill.adrenaline))
        return InKeyOrder(kFirstStrikesKey + strikes, TextEncodeFormat(kTextStrikes, {{kNum1, strikes}}));
    return InKeyOrder(0, TextEncodeId(kTextFree));
}

SkGroupInfo SkListGroupByFlag(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextElite = 59869, kTextUsual = 59870;
    return skill.flags & kSkillElite ? InKeyOrder(0, TextEncodeId(kTextElite))
                                     : InKeyOrder(1, TextEncodeId(kTextUsual));
}

SkGroupInfo SkListGroupByProfession(const SkillRecord& skill, AgentId agent) {
    enum Order : uint32_t { kCommon, kPrimary, kSecondary, kOther, kOfNobody };
    constexpr TextId kTitles[] = {57818, 57820, 57822, 57819, 57821};
    const Order order = !skill.profession                                        ? kCommon
                        : !agent                                                 ? kOfNobody
                        : skill.profession == ChCliGetPrimaryProfession(agent)   ? kPrimary
                        : skill.profession == ChCliGetSecondaryProfession(agent) ? kSecondary
                                                                                 : kOther;
    return {skill.profession, order,
            TextEncodeFormat(kTitles[order], {{kCoded1, TextEncodeId(ConstCharGetProfessionName(skill.profession))}})};
}

SkGroupInfo SkListGroupByRecharge(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextAtOnce = 58917, kTextNever = 58918, kTextSeconds = 58919;
    const uint32_t seconds = skill.rechargeSeconds;
    if (seconds == SkillRecord::kNoRecharge) return InKeyOrder(seconds, TextEncodeId(kTextNever));
    return InKeyOrder(seconds, TextEncodeFormat(seconds ? kTextSeconds : kTextAtOnce, {{kNum1, seconds}}));
}

// Groups skills by the caption of their type. The key combines everything that this caption depends on.
SkGroupInfo SkListGroupByType(const SkillRecord& skill, AgentId) {
    constexpr uint32_t kLikePlain = 10, kNoAttack = 4;
    const bool isAttack = skill.type == kSkillTypeAttack;
    // Plain skills share a group with another type, though its caption differs.
    const uint32_t type = skill.type == kSkillTypePlain ? kLikePlain : skill.type;
    const uint32_t comboState = isAttack ? skill.comboState : kNoAttack;  // attacks have 0 to 3
    const bool isFlashBlessing = type == kSkillTypeBlessing && skill.flags & kSkillKeepsAction;
    const uint32_t variant = isAttack ? skill.weapons : isFlashBlessing ? 1 : 0;
    const uint32_t profession = type == kSkillTypeGlobal ? skill.profession : kConstProfessions;
    return {(comboState << 28) + (variant << 20) + (type << 8) + profession, 0, GmSkGetTypeCaptionText(skill.id)};
}

SkGroupInfo SkListGroupByActivation(const SkillRecord& skill, AgentId) {
    constexpr TextId kTextAtOnce = 58920, kTextSeconds = 58921;
    const float seconds = skill.activationSeconds;
    if (!(seconds > 0)) return InKeyOrder(0, TextEncodeId(kTextAtOnce));
    return InKeyOrder(uint32_t(std::lrint(seconds * 1000)),
                      TextEncodeFormat(kTextSeconds, {{kCoded1, GmSkFormatSeconds(seconds)}}));
}

}  // namespace

SkGroupInfo SkListGetGroupInfo(SkListMode mode, uint32_t skill, AgentId agent) {
    // In the order of SkListMode.
    constexpr SkGroupInfo (*kRules[kSkListModes])(const SkillRecord&, AgentId) = {
        SkListGroupByAttribute,  SkListGroupByChapter,  SkListGroupByCost, SkListGroupByFlag,
        SkListGroupByProfession, SkListGroupByRecharge, SkListGroupByType, SkListGroupByActivation};
    EdCheck(mode < kSkListModes);
    return kRules[mode](ConstSkillGet(skill), agent);
}
