// Items that lie on the ground, for all players in the map. What foes drop disappears after some minutes. "/loot" drops
// an item that is reserved for somebody else for five seconds.
#pragma once

#include "sample/servers/Common/World.h"
#include "sample/servers/Game/Items.h"

class Ground : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    // Drops an item. For a few seconds, only the player `reservedFor` can take it; 0: anybody can at once. With a
    // `holder`, it is reserved for two minutes, and clients don't show it until that agent dies or opens. If the player
    // leaves the map, the reservation ends.
    void Drop(const Item& item, Place place, uint32_t reservedFor = 0, uint32_t holder = 0);

private:
    struct LyingItem {
        Item item;
        uint32_t map;
        Place place;
        uint32_t reservedFor, reservedUntil;  // the player for whom the item is reserved, and until when, in ms
    };
    using ByAgent = std::map<uint32_t, LyingItem>;

    static void Show(Player& viewer, uint32_t agent, const LyingItem& lying);
    void RemoveExpiredItems() const;
    void PickUp(uint32_t itemsAgent, const Item& item);

    uint32_t m_agentToPickUp = 0;  // the item to which the player walks, by its agent; 0: none
};
