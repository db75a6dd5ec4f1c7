// The slots of the player's heroes (GmCommander.h).
#include "Client/Char/ChCliHeroes.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Heroes/GmCommander.h"

namespace {

std::vector<uint32_t> ListOwnHeroes() {
    std::vector<uint32_t> heroes;
    for (const PartyClient::Hero& hero : PyCliGetPartyOrBlank(kPartyOwn).heroes)
        if (hero.owner == MsCliGetPlayerNumber() && hero.hero) heroes.push_back(hero.hero);
    return heroes;
}

// Finds the hero's slot, or takes a free one, whose order the caller must set. Returns null if all slots are taken.
GmHeroSlot* FindOrAdd(uint32_t hero) {
    if (GmHeroSlot* known = GmContextFindHero(hero)) return known;
    GmContext& context = GmContextGet();
    const auto free = std::ranges::find(context.slotHero, 0u);
    if (free == context.slotHero.end()) return nullptr;
    *free = hero;
    return &*context.heroes.insert(std::ranges::lower_bound(context.heroes, hero, {}, &GmHeroSlot::hero),
                                   {.slot = uint32_t(free - context.slotHero.begin()), .hero = hero});
}

void Erase(uint32_t hero) {
    GmContext& context = GmContextGet();
    std::ranges::replace(context.slotHero, hero, 0u);
    std::erase_if(context.heroes, [&](const GmHeroSlot& entry) { return entry.hero == hero; });
}

}  // namespace

void GmHeroCommanderSync() {
    const std::vector<uint32_t> heroes = ListOwnHeroes();
    for (uint32_t hero : std::array(GmContextGet().slotHero))  // a copy, since Erase changes the slots
        if (hero && !std::ranges::count(heroes, hero)) Erase(hero);
    for (uint32_t hero : heroes) {
        GmHeroCommanderOnHeroAdded(hero);
        const GmHeroSlot* entry = GmContextFindHero(hero);
        if (entry && PrefGetWindowOpen(GmHeroCommanderGetWindowPref(entry->slot)))
            FrameBroadcast(kGmOpenHeroCommander, hero);
    }
}

void GmHeroCommanderOnHeroAdded(uint32_t hero) {
    const std::vector<uint32_t> heroes = ListOwnHeroes();
    const auto place = std::ranges::find(heroes, hero);
    if (place == heroes.end()) return;
    if (GmHeroSlot* entry = FindOrAdd(hero)) entry->order = int32_t(place - heroes.begin());
}

void GmHeroCommanderOnHeroRemoved(uint32_t hero) {
    const GmHeroSlot* gone = GmContextFindHero(hero);
    if (!gone) return;
    const int32_t order = gone->order;
    Erase(hero);
    for (GmHeroSlot& entry : GmContextGet().heroes) {
        if (entry.order <= order) continue;
        --entry.order;
        if (const AgentId agent = GmHeroGetAgent(entry.hero)) FrameBroadcast(kGmHeroRenumbered, agent);
    }
}

const GmHeroSlot* GmHeroCommanderGetBySlot(uint32_t slot) {
    return slot < kPartyMostHeroes ? GmContextFindHero(GmContextGet().slotHero[slot]) : nullptr;
}

AgentId GmHeroGetAgent(uint32_t hero) {
    const HeroData* data = ChCliHeroDataFind(hero);
    return data ? data->agent : 0;
}
