// What a player's character can do: attributes, the skill bar and its recharge, experience, and orders to heroes and
// pets. What a skill does is in Fight.h.
#pragma once

#include "sample/servers/Common/World.h"

class Skills : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;

    // Every use of a skill ends in one of these two.
    void Recharge(uint32_t skill, uint32_t copy, uint32_t seconds);
    void Refuse(uint32_t skill, uint32_t copy);
    bool IsRecharging(uint32_t skill, uint32_t copy) const;
    void GainExperience(uint32_t amount);

private:
    struct Recharging {
        uint32_t skill, copy;
        int32_t msLeft;
    };
    void ChangeRank(uint32_t change, uint32_t attribute, bool raises);
    void ChangeBar(const ClientMessage& message);

    std::vector<uint32_t> m_bar;
    uint32_t m_points = 20;
    std::map<uint32_t, uint32_t> m_ranks;
    std::vector<Recharging> m_recharges;
};
