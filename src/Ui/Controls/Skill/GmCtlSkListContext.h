// Which groups of the skill lists are open, for the own character and for each hero. The group of an attribute opens by
// itself with the attribute's first point, and closes with its last.
#pragma once

#include "Client/Party/PyCli.h"
#include "Ui/Controls/Skill/GmCtlSkList.h"

enum SkListMode : uint32_t {  // kPrefSkillListSortMethod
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
constexpr UiEventCode<GmSkListGroupChange> kSkListGroupChanged{0x100001B1};

bool GmSkListCtxGetState(AgentId agent, const GmSkListGroupKey& key);
bool GmSkListCtxToggleState(AgentId agent, const GmSkListGroupKey& key);  // false: there is no place to keep it

// For the game view. Any agent may be named.
void GmSkListCtxSyncAttribute(AgentId agent, uint32_t attribute);
void GmSkListCtxSyncAgent(AgentId agent);
void SkListCtxOnPlayerEvent(const PartyClient::Hero& hero);  // it has joined the party
void SkListCtxSyncOwnAndHeroes();                            // when a map has been loaded
void SkListCtxClearAll();
