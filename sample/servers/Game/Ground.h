// Items that lie in the world, for all who are in the map. Those of foes are gone after some minutes. "/loot" drops one
// that is somebody else's for five seconds.
#pragma once

#include "sample/servers/Common/World.h"
#include "sample/servers/Game/Wares.h"

class Ground : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    // With a holder, it falls out when that agent dies or opens.
    void Drop(const Item& item, Place place, uint32_t keptFor = 0, uint32_t holder = 0);

private:
    struct Lying {
        Item item;
        uint32_t map;
        Place place;
        uint32_t keptFor, keptUntil;
    };
    using ByAgent = std::map<uint32_t, Lying>;

    static void Show(Player& viewer, uint32_t agent, const Lying& lying);
    void ClearAway() const;
    void PickUp(uint32_t agent, const Item& item);

    uint32_t m_wanted = 0;  // the agent that the player walks to
};
