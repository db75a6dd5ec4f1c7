#include "sample/servers/Game/Workshop.h"

// Weapons have a hilt that can be taken, or replaced.
void Workshop::Offer(uint32_t message, uint32_t owner, uint32_t id) {
    const Item* item = m_player.Get<Bags>().Find(m_item = id);
    if (!item) return;
    Bytes offer = Bytes().U16(message).U16(owner).U32(id);
    if (item->ware->Slot() != kMainHand) return Send(offer.U16(0));
    const Item hilt = Item::Make("keen-hilt");
    Send(hilt.Describe());
    Send(offer.U16(1).U32(hilt.id));
}

bool Workshop::Salvage(const Item& won) {
    Bags& bags = m_player.Get<Bags>();
    if (!bags.HasRoomFor(won) || !bags.Take(m_item, 1)) return Send(Bytes().U16(358)), false;
    bags.Give(won);
    return true;
}

// Two books have loose pages: the trader's samples and the codex.
void Workshop::Collect(uint32_t book, uint32_t page, uint32_t item) {
    constexpr std::array<std::string_view, 4> kSamples = {"iron", "wood", "cloth", "amber"};
    constexpr std::array<std::string_view, 4> kCodex = {"amber", "claw", "hilt"};
    Bags& bags = m_player.Get<Bags>();
    if (!bags.Find(book) || page >= kSamples.size() || (bags.Find(book)->pages >> page & 1) == (item != 0)) return;
    const std::string_view ware = (bags.Find(book)->ware->key == "codex" ? kCodex : kSamples)[page];
    if (ware.empty()) return;
    const Item loose = Item::Make(ware);
    if (item ? !bags.Take(item, 1) : !bags.HasRoomFor(loose)) return;
    if (!item) bags.Give(loose);
    if (bags.Find(book)) bags.FillPage(book, page, item != 0);
}

void Workshop::OnMessage(const ClientMessage& message) {
    if (!m_player.hasEntered) return;
    switch (message.id) {
        case 105: return Collect(message.Number(0), message.Number(2), message.Number(1));
        case 106: return Collect(message.Number(0), message.Number(1), 0);
        case 111: return m_player.Get<Bags>().Identify(message.Number(1));
        case 122: return Offer(357, message.Number(0), message.Number(2));
        case 125:
            if (Salvage(Item::Make("iron", 3))) Send(Bytes().U16(360));
            return;
        case 126:
            if (Salvage(Item::Make("keen-hilt"))) Send(Bytes().U16(361).U8(message.Number(0)));
            return;
        case 131: return Offer(364, message.Number(0), message.Number(1));
        case 130: return Send(Bytes().U16(363).U8(message.Number(0)).U32(m_upgrade = message.Number(1)));
        case 133: m_player.Get<Bags>().Take(m_upgrade, 1); return Send(Bytes().U16(365));
    }
}
