// A trade between two players. Each puts items into an offer, submits it with some gold, and accepts the other's; the
// server answers every step, and there is one at a time: the requests give false when they aren't sent.
#pragma once

#include <vector>

#include "Engine/Frame/FrNotice.h"

void TrdCliRegister();

bool TrdCliAddItem(uint32_t item, uint32_t count);
bool TrdCliRemoveItem(uint32_t item);
bool TrdCliSubmitOffer(uint32_t gold);
bool TrdCliRetractOffer();
bool TrdCliAccept();
bool TrdCliUnaccept();  // takes the offer back as well
bool TrdCliCancel();    // true also when there is no trade
bool TrdCliIsRequestPending();
constexpr UiEventCode<> kTrdRequestSucceeded{0x10000164};
constexpr UiEventCode<> kTrdRequestFailed{0x10000163};

struct TrdOffer {
    struct Item {
        uint32_t id, count;
        bool operator==(const Item&) const = default;
    };
    uint32_t gold = 0;
    std::vector<Item> items;
};
const TrdOffer& TrdCliGetOwnOffer();
const TrdOffer& TrdCliGetPartnerOffer();

// For the chat, which keeps the partner's lines.
void TrdCliSetPartnerName(const char16_t* name);  // null: none
bool TrdCliIsPartnerName(const char16_t* name);

struct TrdOpened {
    bool partnerAsks;  // else the player has
    uint32_t partner;  // a player's number
};
constexpr UiEventCode<TrdOpened> kTrdOpened{0x1000015E};
constexpr UiEventCode<uint32_t> kTrdItemOffered{0x10000101};   // an own item is in the offer
constexpr UiEventCode<uint32_t> kTrdItemReleased{0x10000102};  // and is no longer
constexpr UiEventCode<uint32_t> kTrdPartnerProgress{0x10000162};
constexpr UiEventCode<> kTrdPartnerSubmitted{0x1000015C};
constexpr UiEventCode<> kTrdPartnerAccepted{0x1000015F};
constexpr UiEventCode<> kTrdPartnerRetracted{0x10000160};
constexpr UiEventCode<> kTrdLocked{0x10000161};
constexpr UiEventCode<> kTrdCancelled{0x1000015B};  // during these two the offers can still be read
constexpr UiEventCode<> kTrdCompleted{0x1000015D};
