// The rules for using skills, and for putting them on a bar.
#include <bitset>

#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMatch.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Skills/GmSkBarSlot.h"
#include "View/Agent/AvApi.h"

namespace {

AgentId ChooseTarget(AgentId user, uint32_t targetKind) {
    if (targetKind == kSkillOnSelf) return 0;  // such skills are used without a target
    auto ifThere = [](AgentId agent) { return AvAgentIsValid(agent) ? agent : 0; };
    auto fits = [=](AgentId agent) { return agent && ChCliSkillTargetTest(targetKind, agent); };
    const AgentId chosen = ifThere(AvSelectGetExplicitTarget()), automatic = ifThere(AvSelectGetAutoTarget());
    if (fits(chosen)) return chosen;
    if (fits(user)) return user;
    if (!fits(automatic)) return chosen;  // leaves it to the server to refuse the target
    AvSelectSetTarget(automatic);
    return automatic;
}

// How many times the agent can have the skill on its bar.
uint32_t CountAllowedCopies(AgentId agent, uint32_t skill) {
    if (agent != ChCliGetOwnAgentId()) {
        const bool heroHasIt = ChCliHeroFindByAgent(agent) && AcctCliSkillUnlockBits().Get(skill);
        return heroHasIt ? 1 : 0;
    }
    // Some maps lend the players all skills, and some a deck that is drawn from a seed.
    const uint32_t seed = GmSkGetSealedSeed();
    const bool isLent = ConstSealedDeckIsOpenMap(MsCliGetMapId()) || (seed && GmSkIsInSealedDeck(skill, seed));
    const uint32_t owned = ChCliSkillOwnedCount(skill);
    return isLent ? std::max(owned, 1u) : owned;
}

void ClearConflicts(AgentId agent, uint32_t slot, uint32_t skill) {
    constexpr TextId kTextTooMany = 72196;
    constexpr uint32_t kMostRestricted = 3;  // the limit in ConstSkillBarConflicts
    std::array<uint32_t, kSkillBarSlots> bar;
    for (uint32_t i = 0; i < kSkillBarSlots; ++i) bar[i] = ChCliGetSkillBarSkill(agent, i).skill;
    const std::bitset<kSkillBarSlots> conflicts = ConstSkillBarConflicts(skill, slot, bar);
    for (uint32_t i = kSkillBarSlots; i--;) {  // the last slot first, as in ConstSkillBarConflicts
        if (!conflicts[i]) continue;
        ChCliSkillBarRequestSlot(agent, i, {});
        if (ConstSkillGet(bar[i]).flags & kSkillRestricted)
            CommCliShowCodedText(kChatSystem, TextEncodeFormat(kTextTooMany, {{kNum1, kMostRestricted},
                                                                              {kCoded1, GmSkGetName(bar[i])}}));
    }
}

}  // namespace

void GmSkUseSkillSlot(AgentId agent, uint32_t slot) {
    EdCheck(agent == ChCliGetOwnAgentId() && slot < kSkillBarSlots);
    if (const uint32_t skill = ChCliGetSkillBarSkill(agent, slot).skill)
        ChCliUseSkill(agent, slot, ChooseTarget(agent, ConstSkillGet(skill).targetKind), GmIsReportKeyDown());
}

void GmSkBarSlotPlaceSkill(AgentId agent, uint32_t slot, uint32_t shownSkill) {
    constexpr uint32_t kRetired = 3068, kItsSuccessor = 411;
    const uint32_t usual = GmSkGetUsualForm(shownSkill), skill = usual == kRetired ? kItsSuccessor : usual;
    const uint32_t copies = CountAllowedCopies(agent, skill);
    if (!copies || ChCliGetSkillBarSkill(agent, slot).skill == skill) return;

    auto slotOf = [=](uint32_t copy) {
        uint32_t i = 0;
        while (i < kSkillBarSlots && ChCliGetSkillBarSkill(agent, i) != SkillCopy{skill, copy}) ++i;
        return i;  // kSkillBarSlots: this copy isn't on the bar
    };
    uint32_t unused = 0;  // the first copy that isn't on the bar
    while (slotOf(unused) < kSkillBarSlots) ++unused;
    if (unused < copies) {
        ClearConflicts(agent, slot, skill);
        ChCliSkillBarRequestSlot(agent, slot, {skill, unused});
    } else {  // all copies are on the bar already: the first one moves
        ChCliSkillBarRequestSlot(agent, slotOf(0), {});
        ChCliSkillBarRequestSlot(agent, slot, {skill, 0});
    }
}
