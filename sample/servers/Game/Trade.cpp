#include "sample/servers/Game/Trade.h"

#include <algorithm>

#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Bags.h"

namespace {

enum Request : uint32_t { kCancel = 1, kAdd, kSubmit, kUnaccept, kRemove, kRetract, kAccept, kInvite = 77 };
enum Result : uint32_t { kDone, kRefused, kEnded };

Bytes Answer(Result result) { return Bytes().U16(1).U8(result); }

}  // namespace

void Trade::Open(uint32_t agent) {
    for (Player* other : Neighbours()) {
        Trade& theirs = other->Get<Trade>();
        if (other->number != agent || m_partner || theirs.m_partner || Ignores(*other, m_player)) continue;
        m_partner = &theirs;
        theirs.m_partner = this;
        Send(Bytes().U16(5).U32(other->number));
        theirs.Send(Bytes().U16(0).U32(m_player.number));
    }
}

void Trade::Close() {
    m_partner->m_offer = m_offer = {};
    std::exchange(m_partner, nullptr)->m_partner = nullptr;
}

void Trade::OnLeave() {
    if (!m_partner) return;
    m_partner->Send(Answer(kEnded));
    Close();
}

void Trade::Submit(uint32_t gold) {
    m_offer.gold = gold;
    m_offer.isSubmitted = true;
    for (auto [id, quantity] : m_offer.items) {
        if (const Item* item = m_player.Get<Bags>().Find(id)) {
            m_partner->Send(item->Describe());
            m_partner->Send(Bytes().U16(4).U32(id).U8(quantity));
        }
    }
    m_partner->Send(Bytes().U16(3).U32(gold));
}

void Trade::Retract() {
    m_offer.isSubmitted = m_offer.isAccepted = m_partner->m_offer.isAccepted = false;
    m_partner->Send(Bytes().U16(7));
}

bool Trade::CanDeliver() const {
    const Bags& bags = m_player.Get<Bags>();
    return m_offer.gold <= bags.Gold() && std::ranges::all_of(m_offer.items, [&](const auto& offered) {
               return bags.Find(offered.first) && bags.Find(offered.first)->quantity >= offered.second;
           });
}

// Once the own offer has left the bags. Where there is none, both learn why.
bool Trade::HasRoom() const {
    constexpr uint32_t kYourBagsAreFull = 100254, kBagsAreFull = 100298;
    std::vector<Item> coming;
    for (auto [id, quantity] : m_partner->m_offer.items)
        coming.emplace_back(*m_partner->m_player.Get<Bags>().Find(id)).quantity = quantity;
    if (m_player.Get<Bags>().HasRoomFor(coming, m_offer.items)) return true;
    Notify(m_player, EncodeText(kYourBagsAreFull));
    Notify(m_partner->m_player, EncodeText(kBagsAreFull, m_player.character.name));
    return false;
}

bool Trade::Change(const ClientMessage& request) {
    const Bags& bags = m_player.Get<Bags>();
    switch (request.id) {
        case kAdd:
        case kRemove:
            if (m_offer.isSubmitted || !bags.Find(request.Number(0)) || !request.Number(1)) return false;
            if (request.id == kRemove ? !m_offer.items.erase(request.Number(0))
                                      : !m_offer.items.emplace(request.Number(0), request.Number(1)).second)
                return false;
            m_partner->Send(Bytes().U16(2).U8(0).U32(uint32_t(m_offer.items.size())));
            return true;
        case kSubmit:
            if (m_offer.isSubmitted || request.Number(0) > bags.Gold()) return false;
            Submit(request.Number(0));
            return true;
        case kRetract:
        case kUnaccept: Retract(); return true;
        case kAccept:
            if (!m_offer.isSubmitted || !m_partner->m_offer.isSubmitted || !HasRoom() || !m_partner->HasRoom())
                return false;
            m_partner->Send(Bytes().U16(6));
            return m_offer.isAccepted = true;
    }
    OnLeave();
    return true;  // it is cancelled
}

void Trade::Complete() {
    for (Trade* side : {this, m_partner}) side->Send(Bytes().U16(9));
    std::vector<std::pair<Bags*, Item>> handed;  // first of all, to make room
    for (Trade* side : {this, m_partner}) {
        Bags &from = side->m_player.Get<Bags>(), &to = side->m_partner->m_player.Get<Bags>();
        for (auto [id, quantity] : side->m_offer.items) handed.emplace_back(&to, from.Take(id, quantity));
        from.AddGold(-int64_t(side->m_offer.gold));
        to.AddGold(side->m_offer.gold);
    }
    for (const auto& [to, item] : handed) to->Give(item);
    Close();
}

void Trade::OnMessage(const ClientMessage& message) {
    if (message.id == kInvite) return Open(message.Number(0));
    if (message.id < kCancel || message.id > kAccept || !m_partner) return;
    const bool isPossible = CanDeliver() && m_partner->CanDeliver();  // not once the bread is eaten
    if (message.id == kAccept && !isPossible) {
        OnLeave();
        return m_player.Answer(Answer(kEnded));
    }
    m_player.Answer(Answer(Change(message) ? kDone : kRefused));
    if (m_partner && m_offer.isAccepted && m_partner->m_offer.isAccepted) Complete();
}
