// A trade between two players in the same map.
#pragma once

#include "sample/servers/Common/World.h"
#include "sample/servers/Game/Items.h"

class Trade : public GameService {
public:
    using GameService::GameService;
    void OnLeave() override { Cancel(); }
    void OnMessage(const ClientMessage& message) override;

private:
    struct Offer {
        std::map<uint32_t, uint32_t> items;  // quantities, by item
        std::vector<Item> shown;             // the items as the partner has last seen them
        uint32_t gold = 0;
        bool isSubmitted = false, isAccepted = false;
        uint32_t retractedAt = 0;  // the last time, in ms; 0: never
    };

    void Open(uint32_t agent);
    bool Grant(const ClientMessage& request);  // returns false if it refuses the request
    std::vector<Item> OfferedItems() const;    // those that the player still has
    void Submit(uint32_t gold);
    void Retract();
    bool StillHasOffer() const;
    bool CheckRoomForPartnersItems() const;  // if there is none, tells both why
    void Complete();
    void Cancel();
    void ForgetPartnersAndOffers();

    Trade* m_partner = nullptr;
    Offer m_offer;
    // True from the end of a trade until the client asks for the next one or joins it. Requests that arrive in between
    // are about the trade that has ended.
    bool m_areRequestsOutdated = false;
};
