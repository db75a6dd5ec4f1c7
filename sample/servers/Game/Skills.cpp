#include "sample/servers/Game/Skills.h"

#include <algorithm>
#include <numeric>

#include "Base/rtl/Str.h"
#include "Const/ConstSkill.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/PlayerBasics.h"

namespace {

using namespace GameMessages;

// Players can have the skills below kSkills. It can't exceed 32, because `learnedSkillBits` has a bit for each.
constexpr uint32_t kSlots = 8, kSkills = 17, kHeavySwing = 3, kSteadyShot = 7, kSpark = 14, kRally = 16;
constexpr uint32_t kScout = 7, kOracle = 8;

// Returns the skills of a new character: the first three, and those of the profession. Heavy Swing, the third, is only
// for characters who begin with a sword. Scouts and oracles get an attack from another profession instead.
std::vector<uint32_t> FirstBar(uint32_t profession) {
    std::vector<uint32_t> bar;
    for (uint32_t skill = 1; skill < kSkills; ++skill)
        if (skill <= kHeavySwing || ConstSkillGet(skill).profession == profession) bar.push_back(skill);
    if (FirstWeaponOf(profession) != kSwordAndShield) std::erase(bar, kHeavySwing);
    if (profession == kScout) bar.push_back(kSteadyShot);
    if (profession == kOracle) bar.push_back(kSpark);
    return bar;
}

// Returns the experience at which the level begins. Level 1 begins at 0, level 2 at 2000, and each further level takes
// 600 more than the one before.
uint32_t ExperienceOf(uint32_t level) { return (300 * level + 1400) * (level - 1); }

// The points needed to raise an attribute to the next rank, by its current rank.
constexpr uint32_t kRankCosts[] = {1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};

}  // namespace

void Skills::TellProfessions() const {
    constexpr uint32_t kAll = 0x7FE;  // a bit for each profession, from 1 to 10
    Send(Message(kProfessionChange)
             .U32(m_player.number)
             .U8(FirstProfession())
             .U8(m_player.character.secondProfession)
             .U8(0));
    Send(Message(kSecondaryProfessions).U32(m_player.number).U32(kAll));
}

void Skills::TellSkills() const {
    uint32_t known = m_player.character.learnedSkillBits;
    for (const auto& skills : {FirstBar(FirstProfession()), FirstBar(m_player.character.secondProfession), m_bar})
        for (uint32_t skill : skills)
            if (skill) known |= 1u << skill;
    Send(Message(kSkillsOwned).U16(1).U32(known));
}

void Skills::TellBar() const {
    Bytes bar = Message(kSkillBar).U32(m_player.number).U16(kSlots);
    for (uint32_t skill : m_bar) bar.U32(skill);
    Send(bar.U16(kSlots).Zeros(kSlots * 4).U8(1));  // zeros: the first copy of each skill; 1: the bar is new
}

void Skills::SaveBar() const {
    Remember([this](Character& character) { character.skillBar = m_bar; });
}

void Skills::OnEnter() {
    const Character& character = m_player.character;
    const uint32_t agent = m_player.number;
    m_bar = character.skillBar.empty() ? FirstBar(FirstProfession()) : character.skillBar;
    m_bar.resize(kSlots);
    for (uint32_t& skill : m_bar)
        if (skill >= kSkills) skill = 0;  // ignores skills that don't exist: people edit the file with the accounts
    Send(Message(kOwnCampaign).U32(HomeCampaignOfLooks(character.looks)));
    Send(Message(kAttributeSheet).U32(agent).U8(PointsLeft()).U8(AllPoints()));
    TellProfessions();
    for (uint32_t attribute = 0; attribute < character.attributeRanks.size(); ++attribute)
        if (character.attributeRanks[attribute]) TellRank(attribute);
    TellSkills();
    const uint32_t level = std::max(character.level, 1u);
    const uint32_t experience = ExperienceOf(level) + character.experienceInLevel;
    // Of the 15 balances, the server only keeps the experience and the level: numbers 0 and 9.
    Send(Message(kBalances).U32(experience).Zeros(8 * 4).U32(level).Zeros(5 * 4));
    TellBar();
}

// Makes the change to the skill bar that the client has already made on its side.
void Skills::ChangeBar(const ClientMessage& message) {
    if (message.Number(0) != m_player.number) return;
    auto slotOf = [&](size_t field) { return size_t(std::ranges::find(m_bar, message.Number(field)) - m_bar.begin()); };
    if (message.id == kSetSkillSlot) {
        const uint32_t slot = message.Number(1), skill = message.Number(2);
        if (slot >= kSlots || skill >= kSkills) return;
        std::ranges::replace(m_bar, skill, 0u);  // takes the skill out of its old slot
        m_bar[slot] = skill;
    } else if (message.id == kLoadSkillBar) {
        ByteCursor skills = message.Bytes(1);
        for (uint32_t& skill : m_bar)
            if (!ByteCursorTake(skills, skill) || skill >= kSkills) skill = 0;
    } else {
        // kSwapSkills names the other skill, and kMoveSkill the other slot.
        const size_t one = slotOf(1), other = message.id == kSwapSkills ? slotOf(3) : message.Number(3);
        if (one >= kSlots || other >= kSlots) return;
        std::swap(m_bar[one], m_bar[other]);
    }
    SaveBar();
}

void Skills::ChooseSecond(uint32_t profession) {
    constexpr uint32_t kProfessions = 11;
    if (profession >= kProfessions) return;
    m_player.character.secondProfession = profession;
    Remember([=](Character& character) { character.secondProfession = profession; });
    TellProfessions();
    SendToMap(Message(kShownProfessions).U32(m_player.number).U8(FirstProfession()).U8(profession));
    TellSkills();
}

void Skills::Learn(uint32_t skill) {
    if (!skill || skill >= kSkills) return;
    m_player.character.learnedSkillBits |= 1u << skill;
    Remember([this](Character& character) { character.learnedSkillBits = m_player.character.learnedSkillBits; });
    Send(Message(kSkillGained).U16(skill).U32(1));  // one copy
}

void Skills::LearnAllAndFillBar() {
    for (uint32_t skill = 1; skill < kSkills; ++skill) Learn(skill);
    m_bar = {1, 2, 3, 4, 5, 6, 7, kRally};  // skills of several kinds, to try them out
    TellBar();
    SaveBar();
}

bool Skills::OnCommand(std::u16string_view line) {
    constexpr std::u16string_view kLearn = u"learn ";
    if (line == u"reward") {
        constexpr uint32_t kExperience = 500, kGold = 120;
        Send(Message(kQuestCompleted).U32(kExperience).U32(0).U32(kGold));
        GainExperience(kExperience);
        m_player.Get<Bags>().AddGold(kGold);
        return true;
    }
    if (line == u"learn all") {
        LearnAllAndFillBar();
        return true;
    }
    if (!line.starts_with(kLearn)) return false;
    // Any number leads to a skill that exists, or to 0.
    m_skillToPlace = StrToUIntW(std::u16string(line.substr(kLearn.size())).c_str()) % kSkills;
    Learn(m_skillToPlace);
    return true;
}

void Skills::PlaceLearned(uint32_t slot) {
    const uint32_t skill = std::exchange(m_skillToPlace, 0);
    if (!skill || slot >= kSlots) return;  // the player has declined
    m_bar[slot] = skill;
    Send(Message(kSkillSlot).U32(m_player.number).U8(slot).U16(skill).U32(0));
    SaveBar();
}

void Skills::GainExperience(uint32_t amount) {
    constexpr uint32_t kLevelUp = 37, kExperienceBalance = 0, kLevelBalance = 9;
    Character& own = m_player.character;
    own.level = std::max(own.level, 1u);
    own.experienceInLevel += amount;
    Send(Message(kBalanceChange).U32(kExperienceBalance).U32(amount));
    const uint32_t needed = ExperienceOf(own.level + 1) - ExperienceOf(own.level);
    if (own.experienceInLevel >= needed && own.level < kHighestLevel) {  // no reward is worth two levels
        ++own.level;
        own.experienceInLevel -= needed;
        Send(Message(kAttributePoints).U32(m_player.number).U8(PointsLeft()));
        Send(Message(kAttributePointTotal).U32(m_player.number).U8(AllPoints()));
        Send(Message(kBalanceChange).U32(kLevelBalance).U32(1));
        SendToMap(Message(kEvent).U32(kLevelUp).U32(m_player.number).U32(own.level));
    }
    Remember([&](Character& character) {
        character.level = own.level;
        character.experienceInLevel = own.experienceInLevel;
    });
}

uint32_t Skills::AllPoints() const {
    constexpr uint32_t kBase = 15, kPerLevel = 5;
    return kBase + kPerLevel * std::max(m_player.character.level, 1u);
}

uint32_t Skills::PointsLeft() const {
    uint32_t spent = 0;
    for (uint32_t rank : m_player.character.attributeRanks) {
        const size_t raises = std::min<size_t>(rank, std::size(kRankCosts));
        spent = std::accumulate(kRankCosts, kRankCosts + raises, spent);
    }
    return AllPoints() - std::min(spent, AllPoints());  // people may have edited the ranks in the accounts' file
}

uint32_t Skills::Rank(uint32_t attribute) const {
    const std::vector<uint32_t>& ranks = m_player.character.attributeRanks;
    return attribute < ranks.size() ? ranks[attribute] : 0;
}

void Skills::TellRank(uint32_t attribute) const {
    const uint32_t rank = m_player.character.attributeRanks[attribute];
    // The rank without and with bonuses. The sample world has no bonuses.
    Send(Message(kAttributeRank).U32(m_player.number).U8(attribute).U8(rank).U8(rank));
}

void Skills::ChangeRank(uint32_t requestId, uint32_t attribute, bool raises) {
    constexpr uint32_t kAttributes = 51;
    if (attribute >= kAttributes) return;
    std::vector<uint32_t>& ranks = m_player.character.attributeRanks;
    ranks.resize(kAttributes);
    uint32_t& rank = ranks[attribute];
    if (!raises && rank) --rank;
    if (raises && rank < std::size(kRankCosts) && kRankCosts[rank] <= PointsLeft()) ++rank;
    Remember([&](Character& character) { character.attributeRanks = ranks; });
    Send(Message(kAttributeChangeDone).U32(m_player.number).U32(requestId));
    Send(Message(kAttributePoints).U32(m_player.number).U8(PointsLeft()));
    TellRank(attribute);
}

void Skills::Recharge(uint32_t skill, uint32_t copy, uint32_t seconds) {
    Send(Message(kSkillUsed).U32(m_player.number).U16(skill).U32(copy));
    if (!seconds) return;
    Send(Message(kSkillRecharge).U32(m_player.number).U16(skill).U32(copy).U32(seconds));
    m_recharges.push_back({skill, copy, int32_t(seconds * 1000)});
}

void Skills::Refuse(uint32_t skill, uint32_t copy) {
    Send(Message(kSkillRefused).U32(m_player.number).U16(skill).U32(copy));
}

bool Skills::IsRecharging(uint32_t skill, uint32_t copy) const {
    return std::ranges::any_of(m_recharges, [&](const Recharging& r) { return r.skill == skill && r.copy == copy; });
}

void Skills::OnMessage(const ClientMessage& message) {
    switch (message.id) {
        case kLowerAttribute:
        case kRaiseAttribute: return ChangeRank(message.Number(1), message.Number(2), message.id == kRaiseAttribute);
        case kPlaceSkill: return PlaceLearned(message.Number(0));
        case kSetSecondaryProfession:
            if (message.Number(0) == m_player.number) ChooseSecond(message.Number(1));
            return;
        case kCaptureSkill:  // copies a skill from a foe
            Learn(message.Number(0));
            return Send(Message(kSkillCaptureDone));
        case kUseTome: return Learn(message.Number(1));
        case kSetSkillSlot:
        case kLoadSkillBar:
        case kSwapSkills:
        case kMoveSkill: return ChangeBar(message);
    }
}

void Skills::OnTick(uint32_t ms) {
    for (Recharging& recharge : m_recharges) {
        recharge.msLeft -= int32_t(ms);
        if (recharge.msLeft <= 0)
            Send(Message(kSkillReady).U32(m_player.number).U16(recharge.skill).U32(recharge.copy));
    }
    std::erase_if(m_recharges, [](const Recharging& recharge) { return recharge.msLeft <= 0; });
}
