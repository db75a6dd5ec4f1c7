// The skills that the player's character owns, and how many copies of each.
#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

void SetCount(uint32_t skill, uint32_t count) {
    ChCliMapState& map = ChCliMap();
    map.skillsOwned.WriteBits(skill, 1, count != 0);
    if (count > 1)
        map.skillCopiesOwned[skill] = count;
    else
        map.skillCopiesOwned.erase(skill);
}

uint32_t CountOrOne(uint32_t skill) { return std::max(FindOrBlank(ChCliMap().skillCopiesOwned, skill), 1u); }

void OnAllOwned(std::span<const uint32_t> words) {
    BitArray owned;
    owned.AssignBytes(words.data(), uint32_t(words.size_bytes()));
    if (!GameMsgRequire(owned.FindNext(kConstSkills) == kNoBit)) return;
    owned.Reset(0);  // 0 isn't a skill
    ChCliMap().skillsOwned = std::move(owned);
    FrameBroadcast(kChCliSkillsOwnedSet);
}

void OnGained(uint32_t skill, uint32_t count) {
    if (!GameMsgRequire(skill && count)) return;
    SetCount(skill, count);
    FrameBroadcast(kChCliSkillGained, {skill, count - 1});
}

// Corrects the count without a notice.
void OnCount(uint32_t skill, uint32_t count) {
    if (GameMsgRequire(skill)) SetCount(skill, count);
}

void OnLost(uint32_t skill) {
    const uint32_t count = CountOrOne(skill);  // 1 if it wasn't owned
    SetCount(skill, 0);
    for (uint32_t copy = count; copy-- > 0;) FrameBroadcast(kChCliSkillLost, {skill, copy});
}

void OnReplaced(uint32_t skill, uint32_t old, uint32_t copy) {
    const uint32_t oldCount = CountOrOne(old);
    const bool hasSeveral = CountOrOne(skill) > 1;  // below, the count becomes 1, so this would lose copies
    if (!GameMsgRequire(skill && old && skill != old && !hasSeveral && copy < oldCount)) return;
    OnGained(skill, 1);
    SetCount(old, oldCount - 1);
    FrameBroadcast(kChCliSkillLost, {old, copy});
    SkillBarReplaceSkill({old, copy}, skill);
    FrameBroadcast(kChCliSkillReplaced, skill);
}

using Copies = Below<0x100, U32>;  // limited, because the skills window shows each copy
// Message 212 brings another set of skills, which the client ignores.
constexpr MsgRecvDef kReceives[] = {
    R<212, GameMsgIgnore, U32s<128>>, R<215, OnReplaced, Skill, Skill, U32>, R<220, OnAllOwned, U32s<128>>,
    R<221, OnGained, Skill, Copies>,  R<222, OnCount, Skill, Copies>,        R<223, OnLost, Skill>,
};

}  // namespace

void ChCliSkillsOwnedRegister() { GameMsgJoin({}, kReceives); }

uint32_t ChCliSkillOwnedCount(uint32_t skill) { return ChCliMap().skillsOwned.Get(skill) ? CountOrOne(skill) : 0; }

std::optional<SkillOwned> ChCliSkillOwnedEnumNext(uint32_t& cursor) {
    const uint32_t skill = ChCliMap().skillsOwned.FindNext(cursor);
    if (skill == kNoBit) return {};
    cursor = skill + 1;
    return SkillOwned{skill, CountOrOne(skill)};
}

uint32_t ChCliSkillEnumPlayerSkills(uint32_t campaign, uint32_t profession, uint32_t& cursor) {
    while (++cursor < kConstSkills) {
        const SkillRecord& skill = ConstSkillGet(cursor);
        if (skill.IsForPlayers() && skill.campaign == campaign && skill.profession == profession) return cursor;
    }
    return 0;
}
