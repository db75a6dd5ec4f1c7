// The clock, who the players are, and their preferences. "/wave", "/bow", "/cheer" and "/dance" are emotes.
#pragma once

#include <algorithm>

#include "sample/servers/Common/World.h"

class PlayerBasics : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void ShowTo(Player& viewer) const override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t) override { SendTick(); }
    bool OnCommand(std::u16string_view line) override;

    // Sends the time. For the client, everything happens at the time of the latest tick, so send a tick before every
    // movement.
    void SendTick();
    // Sends no time for a while, as if the connection had stalled.
    void PauseTicks(uint32_t ms) { m_ticksPausedUntil = ServerNow() + ms; }
    uint32_t ClientsTime() const { return m_lastTick; }

    // The dance goes on until the player does something else.
    void ShowDanceIfDancing(Player& viewer) const;
    void StopDancing() { m_isDancing = false; }

private:
    void DescribeTo(Player& viewer) const;

    bool m_isDancing = false;
    uint32_t m_lastTick = 0;
    std::optional<uint32_t> m_ticksPausedUntil;
};

enum AgentValue : uint32_t { kLevel = 36, kMaxEnergy = 41, kMaxHealth = 42 };  // values that kEvent can set

// Agents are friends if their sides have the same tag: up to four letters, packed into a number.
constexpr uint32_t SideTag(std::string_view letters) {
    uint32_t tag = 0;
    for (char letter : letters) tag = tag << 8 | uint8_t(letter);
    return tag;
}
constexpr uint32_t kPlayersSide = SideTag("play");
constexpr uint32_t kHighestLevel = 20, kPlayersEnergy = 20;
constexpr uint32_t PlayersHealth(uint32_t level) { return 90 + 10 * std::max(level, 1u); }
