// The way into a map, and on to the next: through a gate, by "/travel MAP", or by "/observe MAP" to watch there.
// GameServer.h describes the settings.
#pragma once

#include <set>

#include "sample/servers/Common/World.h"

class Travel : public GameService {
public:
    using GameService::GameService;
    void OnConnect() override;
    void OnEnter() override;
    void OnLeave() override;
    void OnEarlyMessage(const ClientMessage& message) override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    Place FreeStart() const;  // where players arrive on this map, beside those who stand there
    // Sends the player to a map. The client connects again for that, as if to another server.
    void GoTo(uint32_t map, std::optional<Place> place = {}, bool observes = false);
    bool IsLeaving() const { return m_isLeaving; }

private:
    uint32_t Setting(uint32_t map, const char16_t* key, uint32_t index = 0) const;
    bool IsDestination(uint32_t map) const;
    std::u16string ListMaps() const;  // the numbers of the maps that players can travel to
    Place Start() const;
    float Coordinate(const char16_t* key, uint32_t index) const;
    void SendManifest(uint32_t kind, uint32_t map) const;
    void OfferPreloadingNextMap(ByteCursor upToDateMaps);

    bool m_isLeaving = false;
    std::set<uint32_t> m_offered;  // the maps that the client has been offered
};
