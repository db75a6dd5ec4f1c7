// What the game's windows remember beyond their own lives, and from map to map. It is forgotten when another character
// plays.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "Client/Party/PyCli.h"

struct GmHeroSlot {
    int32_t order = -1;  // in the party
    uint32_t slot;       // which commander shows it
    uint32_t hero;
};

struct GmContext {
    std::array<uint32_t, 1 + kPartyMostHeroes> chosenSkills = {};  // in the deck builder: the player's, and each hero's
    std::vector<GmHeroSlot> heroes;                                // by hero id
    std::array<uint32_t, kPartyMostHeroes> slotHero = {};          // 0: free
    float worldMapZoom = 1;
    std::array<std::u16string, 2> battleGuideTexts;
    uint32_t partySearchTab = 0;

    // What a family of windows keeps for itself, as a struct of its own. It is made when it is first asked for.
    template <class Part>
    Part& Get() {
        std::shared_ptr<void>& part = m_parts[typeid(Part)];
        if (!part) part = std::make_shared<Part>();
        return *static_cast<Part*>(part.get());
    }

private:
    std::unordered_map<std::type_index, std::shared_ptr<void>> m_parts;
};

void GmContextCreate();
void GmContextReset();
void GmContextDestroy();
GmContext& GmContextGet();
GmHeroSlot* GmContextFindHero(uint32_t hero);  // null: it has no slot
