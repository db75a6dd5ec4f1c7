// The hero and the hound that Captain Roake lends, or that "/companions" brings. They follow the player, also through
// gates, and obey orders. Foes attack only players.
#pragma once

#include "sample/servers/Common/World.h"
#include "sample/servers/Game/Items.h"

class Companions : public GameService {
public:
    using GameService::GameService;
    void ShowTo(Player& viewer) const override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    // Tells `viewer` that the hero joins or leaves the party. Without companions, does nothing.
    enum class Hero { kJoins, kLeaves };
    void TellOfHero(Player& viewer, uint32_t party, Hero change) const;

private:
    enum Kind : uint32_t { kHero, kHound };
    static constexpr Kind kKinds[] = {kHero, kHound};
    struct Companion {
        uint32_t target = 0;             // the foe that the player has chosen; 0: none
        std::optional<Place> flag;       // where the player makes it wait
        uint32_t opponent = 0;           // the foe that it fights now
        int32_t blowMs = 0, restMs = 0;  // until its blow lands, and until it can act again
    };

    uint32_t AgentOf(Kind kind) const;
    std::optional<Kind> KindOf(uint32_t agent) const;
    Place PlaceOf(Kind kind) const;  // where it is, or where it will appear
    Place Beside(Kind kind, float facing) const;
    Place ShallowPlaceForHound(Place goal) const;  // on the way to `goal`
    Place FlankOf(Place foe) const;
    std::optional<Place> FlagOf(Kind kind) const;
    void TellMap(uint32_t event, Kind kind, uint32_t other = 0, uint32_t value = 0) const;

    void Arrive();
    void Obey(Kind kind, const ClientMessage& order);

    void Act(Kind kind, uint32_t ms);
    void GoToFlagOrPlayer(Kind kind) const;
    uint32_t ChooseFoe(Kind kind) const;  // finds a foe if the player hasn't chosen one; returns 0 if there is none
    void Go(Kind kind, Place goal) const;
    void BeginHeroHeal();

    bool m_areHere = false;
    std::array<Companion, 2> m_all;  // by Kind
    std::optional<Place> m_partysFlag;
    bool m_healsAtWill = true, m_isHealing = false;  // whether the hero heals without orders, or is healing now
    Item m_wand;                                     // the hero's weapon
};
