// What the game's windows remember after they have closed, and from map to map. It is reset when the player changes to
// another character.
#pragma once

#include <array>
#include <memory>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "Client/Party/PyCli.h"

struct GmHeroSlot {
    int32_t order = -1;  // index among the player's heroes in the party; -1: not known yet
    uint32_t slot;       // index of the hero's commander window, and in GmContext::slotHero
    uint32_t hero;
};

struct GmContext {
    // The skills that are selected in the deck builder: one for the player's character, then one for each hero.
    std::array<uint32_t, 1 + kPartyMostHeroes> selectedInDeckBuilder = {};
    std::vector<GmHeroSlot> heroes;                        // sorted by hero id
    std::array<uint32_t, kPartyMostHeroes> slotHero = {};  // the hero in each commander slot; 0: free
    float worldMapZoom = 1;
    uint32_t partySearchTab = 0;

    // Returns the struct in which a family of windows keeps its own state. The first call creates it.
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
