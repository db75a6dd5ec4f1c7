#include "sample/servers/Game/Trade.h"

#include <algorithm>

#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Bags.h"

namespace {

using namespace GameMessages;

enum Result : uint32_t { kDone, kRefused, kEnded };

Bytes MakeResult(Result result) { return Message(kTradeResult).U8(result); }

}  // namespace

void Trade::Open(uint32_t agent) {
    for (Player* other : OthersInMap()) {
        Trade& theirs = other->Get<Trade>();
        if (other->number != agent || m_partner || theirs.m_partner || Ignores(*other, m_player)) continue;
        m_partner = &theirs;
        theirs.m_partner = this;
        Send(Message(kTradeOpened).U32(other->number));
        theirs.Send(Message(kTradeOpenedByOther).U32(m_player.number));
    }
}

void Trade::ForgetPartnersAndOffers() {
    m_partner->m_offer = m_offer = {};
    m_partner->m_areRequestsOutdated = m_areRequestsOutdated = true;
    m_partner->m_partner = nullptr;
    m_partner = nullptr;
}

void Trade::Cancel() {
    if (!m_partner) return;
    m_partner->Send(MakeResult(kEnded));
    ForgetPartnersAndOffers();
}

std::vector<Item> Trade::OfferedItems() const {
    std::vector<Item> items;
    for (auto [id, quantity] : m_offer.items) {
        const Item* item = m_player.Get<Bags>().Find(id);
        if (item && item->quantity >= quantity) items.emplace_back(*item).quantity = quantity;
    }
    return items;
}

void Trade::Submit(uint32_t gold) {
    m_offer.gold = gold;
    m_offer.isSubmitted = true;
    m_offer.shown = OfferedItems();
    for (auto [id, quantity] : m_offer.items) {
        if (const Item* item = m_player.Get<Bags>().Find(id)) {
            m_partner->Send(item->Describe());
            m_partner->Send(Message(kPartnerItem).U32(id).U8(quantity));
        }
    }
    m_partner->Send(Message(kPartnerSubmitted).U32(gold));
}

void Trade::Retract() {
    m_offer.isSubmitted = m_offer.isAccepted = m_partner->m_offer.isAccepted = false;
    m_offer.retractedAt = ServerNow();
    m_partner->Send(Message(kPartnerRetracted));
}

bool Trade::StillHasOffer() const {
    const std::vector<Item> items = OfferedItems();
    const bool areAsShown = !m_offer.isSubmitted || items == m_offer.shown;
    return m_offer.gold <= m_player.Get<Bags>().Gold() && items.size() == m_offer.items.size() && areAsShown;
}

// Whether the partner's items fit into the player's bags after the player's own offer has left the bags. If not, both
// players are told why.
bool Trade::CheckRoomForPartnersItems() const {
    constexpr uint32_t kYourBagsAreFull = 100254, kBagsAreFull = 100298;
    if (m_player.Get<Bags>().HasRoomFor(m_partner->OfferedItems(), m_offer.items)) return true;
    Notify(m_player, EncodeText(kYourBagsAreFull));
    Notify(m_partner->m_player, EncodeText(kBagsAreFull, m_player.character.name));
    return false;
}

bool Trade::Grant(const ClientMessage& request) {
    const Bags& bags = m_player.Get<Bags>();
    switch (request.id) {
        case kCancelTrade: Cancel(); return true;
        case kOfferItem:
        case kRemoveOfferedItem: {
            const uint32_t item = request.Number(0), quantity = request.Number(1);
            if (m_offer.isSubmitted || !bags.Find(item) || !quantity) return false;
            const size_t oldCount = m_offer.items.size();
            if (request.id == kOfferItem)
                m_offer.items.emplace(item, quantity);
            else
                m_offer.items.erase(item);
            if (m_offer.items.size() == oldCount) return false;  // offered already, or not offered
            m_partner->Send(Message(kPartnerProgress).U8(0).U32(uint32_t(m_offer.items.size())));
            return true;
        }
        case kSubmitOffer:
            if (m_offer.isSubmitted || request.Number(0) > bags.Gold()) return false;
            Submit(request.Number(0));
            return true;
        case kRetractOffer:
        case kUnacceptOffer: Retract(); return true;  // players who no longer accept take their own offer back, too
        case kAcceptOffer: {
            if (!m_offer.isSubmitted || !m_partner->m_offer.isSubmitted) return false;
            // On a slow line, the player may have accepted an earlier offer, before learning that it was retracted.
            const bool knowsOfRetraction = ServerNow() - m_partner->m_offer.retractedAt >= m_player.pingMs;
            if (!knowsOfRetraction) return false;
            const bool isRoom = CheckRoomForPartnersItems() && m_partner->CheckRoomForPartnersItems();
            if (!isRoom) return false;
            m_partner->Send(Message(kPartnerAccepted));
            m_offer.isAccepted = true;
            return true;
        }
    }
    return false;
}

void Trade::Complete() {
    for (Trade* side : {this, m_partner}) side->Send(Message(kTradeCompleted));
    std::vector<std::pair<Bags*, Item>> handed;  // all items leave their bags before any arrive, to make room
    for (Trade* side : {this, m_partner}) {
        Bags &from = side->m_player.Get<Bags>(), &to = side->m_partner->m_player.Get<Bags>();
        for (auto [id, quantity] : side->m_offer.items) handed.emplace_back(&to, from.Take(id, quantity));
        from.AddGold(-int64_t(side->m_offer.gold));
        to.AddGold(side->m_offer.gold);
    }
    for (const auto& [to, item] : handed) to->Give(item);
    ForgetPartnersAndOffers();
}

void Trade::OnMessage(const ClientMessage& message) {
    if (message.id == kAskForTrade || message.id == kJoinTrade) m_areRequestsOutdated = false;
    if (message.id == kAskForTrade) return Open(message.Number(0));
    const bool isAboutTrade = message.id >= kCancelTrade && message.id <= kAcceptOffer;  // these are 1 to 7
    if (!isAboutTrade || !m_partner || m_areRequestsOutdated) return;
    // Both players must still have what they offer: one of them may have eaten the bread, for example, or taken the
    // hilt off the sword.
    if (message.id == kAcceptOffer && !(StillHasOffer() && m_partner->StillHasOffer())) {
        Cancel();
        return m_player.Answer(MakeResult(kEnded));
    }
    m_player.Answer(MakeResult(Grant(message) ? kDone : kRefused));
    if (m_partner && m_offer.isAccepted && m_partner->m_offer.isAccepted) Complete();
}
