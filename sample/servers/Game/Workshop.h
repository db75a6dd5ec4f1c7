// What kits, upgrades and collections do. Kits never wear out.
#pragma once

#include "sample/servers/Game/Bags.h"

class Workshop : public GameService {
public:
    using GameService::GameService;
    void OnMessage(const ClientMessage& message) override;

private:
    void BeginWorkOn(GameMessages::News window, uint32_t owner, uint32_t item);  // `window`: the message that opens it
    // Puts an item into a book as one of its pages. Item 0 takes the page out.
    void SetBookPage(uint32_t book, uint32_t page, uint32_t item);
    void SalvageMaterials();
    void SalvageUpgrade();  // may destroy the weapon
    void Upgrade();

    uint32_t m_item = 0;                // the item that the player salvages or upgrades
    uint32_t m_upgrade = 0;             // the new upgrade for it
    uint32_t m_unfinishedSalvages = 0;  // successful ones that the client hasn't ended yet
};
