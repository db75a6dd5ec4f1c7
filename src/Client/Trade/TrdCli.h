// A trade between two players. Each puts items into an offer, submits it with some gold, and accepts the other's offer.
// The server answers each request, and only one can be pending. The functions return false if they don't send anything.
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
bool TrdCliCancel();    // also true if there is no trade
bool TrdCliIsRequestPending();
constexpr UiEventCode<> kTrdActionSucceeded{0x10000164};
constexpr UiEventCode<> kTrdActionFailed{0x10000163};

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

// The partner's name, by which the partner's lines in the chat can be recognised.
void TrdCliSetPartnerName(const char16_t* name);  // null: none
bool TrdCliIsPartnerName(const char16_t* name);

struct TrdOpened {
    bool partnerAsks;  // false: the player has asked
    uint32_t partner;  // a player's number
};
constexpr UiEventCode<TrdOpened> kTrdOpened{0x1000015E};
constexpr UiEventCode<uint32_t> kTrdItemOffered{0x10000101};       // the player has added an item
constexpr UiEventCode<uint32_t> kTrdItemReleased{0x10000102};      // the item is no longer in the offer
constexpr UiEventCode<uint32_t> kTrdPartnerItemCount{0x10000162};  // how many items the partner has chosen so far
constexpr UiEventCode<> kTrdPartnerSubmitted{0x1000015C};
constexpr UiEventCode<> kTrdPartnerAccepted{0x1000015F};
constexpr UiEventCode<> kTrdPartnerRetracted{0x10000160};
constexpr UiEventCode<> kTrdLocked{0x10000161};  // the offers can't change any more
// While these two are posted, the offers can still be read.
constexpr UiEventCode<> kTrdCancelled{0x1000015B};
constexpr UiEventCode<> kTrdCompleted{0x1000015D};
