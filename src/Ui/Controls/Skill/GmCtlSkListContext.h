// Which groups of the skill lists are open, for the player's character and for each hero. The group of an attribute
// opens automatically when the attribute gets its first point, and closes when it loses its last.
#pragma once

#include "Client/Party/PyCli.h"
#include "Ui/Controls/Skill/GmCtlSkList.h"

enum SkListMode : uint32_t {  // the values of kPrefSkillListSortMethod
    kSkListByAttribute,
    kSkListByChapter,
    kSkListByCost,
    kSkListByElite,
    kSkListByProfession,
    kSkListByRecharge,
    kSkListByType,
    kSkListByActivation,
    kSkListModes,
};
struct GmSkListGroupKey {
    SkListKind kind;
    SkListMode mode;
    uint32_t group;
    auto operator<=>(const GmSkListGroupKey&) const = default;
};
struct GmSkListGroupChange {
    AgentId agent;
    GmSkListGroupKey key;
    bool isOpen;
};
constexpr UiEventCode<GmSkListGroupChange> kSkListGroupOpenChanged{0x100001B1};

bool GmSkListCtxGetState(AgentId agent, const GmSkListGroupKey& key);
// Returns false if nothing is remembered for this agent, or for this kind of list.
bool GmSkListCtxToggleState(AgentId agent, const GmSkListGroupKey& key);

// The game view calls these. They ignore agents other than the player's character and heroes.
void GmSkListCtxSyncAttribute(AgentId agent, uint32_t attribute);
void GmSkListCtxSyncAgent(AgentId agent);
void SkListCtxOnPlayerEvent(const PartyClient::Hero& hero);  // the hero has joined the party
void SkListCtxSyncOwnAndHeroes();                            // when a map has been loaded
void SkListCtxClearAll();
