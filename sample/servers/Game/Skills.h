// What a player's character can do: attributes, skills and their recharge, and orders to heroes and pets.
#pragma once

#include "sample/servers/Common/World.h"

class Skills : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;

private:
    struct Recharge {
        uint32_t skill, copy;
        int32_t msLeft;
    };
    void ChangeRank(uint32_t change, uint32_t attribute, bool raises);
    void Use(uint32_t skill, uint32_t copy);

    uint32_t m_points = 20;
    std::map<uint32_t, uint32_t> m_ranks;
    std::vector<Recharge> m_recharges;
};
