#include "sample/servers/Game/Workshop.h"

using namespace GameMessages;

// Tells the client which upgrade the item has. The player can take it off, or replace it.
void Workshop::OfferWorkOn(News window, uint32_t owner, uint32_t id) const {
    const Item* item = m_player.Get<Bags>().Find(id);
    if (!item) return;
    Bytes offer = Message(window).U16(owner).U32(id);
    if (!item->upgrade) return Send(offer.U16(0));
    const Item upgrade = Item::Make(item->upgrade->key);  // goes into no bag: the client only shows it
    Send(upgrade.Describe());
    Send(offer.U16(1).U32(upgrade.id));
}

void Workshop::SalvageMaterials() {
    Bags& bags = m_player.Get<Bags>();
    const Item* item = bags.Find(m_salvaged);
    const Item won = item ? Item::Make(item->kind->SalvagedMaterial(), 3) : Item();
    if (!won || !bags.HasRoomFor(won)) return Send(Message(kSalvageClosed));
    bags.Take(m_salvaged, 1);
    bags.Give(won);
    ++m_unfinishedSalvages;
    Send(Message(kSalvagedMaterials));
}

void Workshop::SalvageUpgrade() {
    Bags& bags = m_player.Get<Bags>();
    const Item* item = bags.Find(m_salvaged);
    if (!item || !item->upgrade || !bags.FreeSlots()) return Send(Message(kSalvageClosed));
    const Item won = Item::Make(item->upgrade->key);
    if (MakeRandom() % 2)
        bags.Take(m_salvaged, 1);
    else
        bags.SetUpgrade(m_salvaged, nullptr);
    bags.Give(won);
    ++m_unfinishedSalvages;
    Send(Message(kSalvagedUpgrade).U8(0));
}

void Workshop::Upgrade() {
    Bags& bags = m_player.Get<Bags>();
    const Item *item = bags.Find(m_upgraded), *upgrade = bags.Find(m_upgrade);
    if (item && upgrade && item->kind->Slot() == kMainHand && upgrade->kind->type == kTypeUpgrade)
        bags.SetUpgrade(m_upgraded, bags.Take(m_upgrade, 1).kind);
    Send(Message(kUpgradeClosed));
}

// Two books have loose pages: the trader's samples and the codex.
void Workshop::SetBookPage(uint32_t book, uint32_t page, uint32_t item) {
    constexpr std::array<std::string_view, 4> kSamples = {"iron", "wood", "cloth", "amber"};
    constexpr std::array<std::string_view, 4> kCodex = {"amber", "claw", "hilt"};  // has only three pages
    Bags& bags = m_player.Get<Bags>();
    const Item* found = bags.Find(book);
    if (!found || page >= kSamples.size()) return;
    const bool isFilled = found->pages >> page & 1, fills = item != 0;
    if (isFilled == fills) return;
    const std::string_view key = found->kind->key == "codex" ? kCodex[page] : kSamples[page];
    if (key.empty()) return;
    if (fills) {
        const Item* offered = bags.Find(item);
        const bool isItself = offered == found;  // an item can't become its own page
        if (!offered || isItself || offered->kind->key != key) return;
        bags.Take(item, 1);
    } else {
        const Item loose = Item::Make(key);
        if (!bags.HasRoomFor(loose)) return;
        bags.Give(loose);
    }
    bags.SetPageFilled(book, page, fills);
}

void Workshop::OnMessage(const ClientMessage& message) {
    switch (message.id) {
        case kPutInBook: return SetBookPage(message.Number(0), message.Number(2), message.Number(1));
        case kTakeFromBook: return SetBookPage(message.Number(0), message.Number(1), 0);
        case kUseItemOn: return m_player.Get<Bags>().SetIdentified(message.Number(1));
        case kSalvage:
            m_salvaged = message.Number(2);
            return OfferWorkOn(kSalvageOffered, message.Number(0), m_salvaged);
        case kFinishSalvage:
            // The client also ends every successful salvage with this message. Otherwise, it means that the player
            // agrees to salvage an unidentified item.
            if (!m_unfinishedSalvages) return SalvageMaterials();
            --m_unfinishedSalvages;
            return;
        case kSalvageMaterials: return SalvageMaterials();
        case kSalvageUpgrade: return SalvageUpgrade();
        case kUpgrade:
            m_upgraded = message.Number(1);
            return OfferWorkOn(kUpgradeOffered, message.Number(0), m_upgraded);
        case kApplyUpgrade: {  // the player only has to confirm if another upgrade would be lost
            const Item* item = m_player.Get<Bags>().Find(m_upgraded);
            m_upgrade = message.Number(1);
            if (!item || !item->upgrade) return Upgrade();
            return Send(Message(kUpgradeToConfirm).U8(message.Number(0)).U32(m_upgrade));
        }
        case kConfirmUpgrade: return Upgrade();
    }
}
