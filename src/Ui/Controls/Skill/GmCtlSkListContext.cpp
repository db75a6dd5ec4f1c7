#include "Ui/Controls/Skill/GmCtlSkListContext.h"

#include <bitset>
#include <map>

#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"

namespace {

struct Character {
    std::map<GmSkListGroupKey, bool> isOpen;
    std::bitset<kConstAttributes> hasPoints;
};
std::array<Character, 1 + kConstHeroes> s_characters;  // the player's character, then the heroes by their ids

Character* FindCharacter(AgentId agent) {
    if (!agent) return nullptr;
    if (agent == ChCliGetOwnAgentId()) return &s_characters[0];
    const HeroEntry* hero = ChCliHeroFindByAgent(agent);
    return hero && hero->hero < kConstHeroes ? &s_characters[1 + hero->hero] : nullptr;
}

bool GmSkListCtxDefaultState(const GmSkListGroupKey& key) {
    const bool isAttributeInDeck =
        key.kind == kSkListDeck && key.mode == kSkListByAttribute && key.group < kConstAttributes;
    return !isAttributeInDeck;  // GmSkListCtxSyncAttribute opens such a group when the attribute has points
}

void GmSkListCtxSetState(Character& character, AgentId agent, const GmSkListGroupKey& key, bool isOpen) {
    if (isOpen == GmSkListCtxGetState(agent, key)) return;
    character.isOpen[key] = isOpen;
    FrameBroadcast(kSkListGroupOpenChanged, {agent, key, isOpen});
}

}  // namespace

bool GmSkListCtxGetState(AgentId agent, const GmSkListGroupKey& key) {
    if (!agent) return true;
    const Character* character = FindCharacter(agent);
    return character && character->isOpen.contains(key) ? character->isOpen.at(key) : GmSkListCtxDefaultState(key);
}

bool GmSkListCtxToggleState(AgentId agent, const GmSkListGroupKey& key) {
    Character* character = FindCharacter(agent);
    if (!character || key.kind == kSkListForgetful) return false;
    GmSkListCtxSetState(*character, agent, key, !GmSkListCtxGetState(agent, key));
    return true;
}

void GmSkListCtxSyncAttribute(AgentId agent, uint32_t attribute) {
    Character* character = FindCharacter(agent);
    if (!character) return;
    const bool hasPoints = ChCliAttribGet(agent, attribute).baseRank;  // bonuses don't count
    if (character->hasPoints[attribute] == hasPoints) return;
    character->hasPoints[attribute] = hasPoints;
    GmSkListCtxSetState(*character, agent, {kSkListDeck, kSkListByAttribute, attribute}, hasPoints);
}

void GmSkListCtxSyncAgent(AgentId agent) {
    for (uint32_t attribute = kConstAttributes; attribute--;) GmSkListCtxSyncAttribute(agent, attribute);
}

void SkListCtxOnPlayerEvent(const PartyClient::Hero& hero) {
    if (hero.owner == MsCliGetPlayerNumber()) GmSkListCtxSyncAgent(hero.agent);
}

void SkListCtxSyncOwnAndHeroes() {
    GmSkListCtxSyncAgent(ChCliGetOwnAgentId());
    for (uint32_t cursor = 0; const HeroEntry* hero = ChCliHeroEnumNext(cursor);) GmSkListCtxSyncAgent(hero->agent);
}

void SkListCtxClearAll() { s_characters = {}; }
