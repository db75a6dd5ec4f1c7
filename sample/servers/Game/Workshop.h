// What kits and upgrades do. Nothing wears out, and an upgrade changes nothing but that it is used up.
#pragma once

#include "sample/servers/Game/Bags.h"

class Workshop : public GameService {
public:
    using GameService::GameService;
    void OnMessage(const ClientMessage& message) override;

private:
    void Offer(uint32_t message, uint32_t owner, uint32_t item);
    bool Salvage(const Item& won);

    uint32_t m_item = 0, m_upgrade = 0;
};
