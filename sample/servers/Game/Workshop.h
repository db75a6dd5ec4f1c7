// What kits, upgrades and collections do. Kits never wear out.
#pragma once

#include "sample/servers/Game/Bags.h"

class Workshop : public GameService {
public:
    using GameService::GameService;
    void OnMessage(const ClientMessage& message) override;

private:
    // `window`: the message that opens it
    void OfferWorkOn(GameMessages::News window, uint32_t owner, uint32_t item) const;
    // Puts an item into a book as one of its pages. Item 0 takes the page out.
    void SetBookPage(uint32_t book, uint32_t page, uint32_t item);
    void SalvageMaterials();
    void SalvageUpgrade();  // may destroy the weapon
    void Upgrade();

    // The items that the player has begun to work on. The later requests don't name them, and on a slow line, those of
    // a salvage and of an upgrade can overlap.
    uint32_t m_salvaged = 0, m_upgraded = 0;
    uint32_t m_upgrade = 0;             // the new upgrade for m_upgraded
    uint32_t m_unfinishedSalvages = 0;  // successful ones that the client hasn't ended yet
};
