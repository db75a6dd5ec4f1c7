#include "sample/servers/Game/Ground.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kFirstAgent = 0x8000;
constexpr uint32_t kReservedMs = 5000, kLiesMs = 5 * 60'000;
constexpr uint32_t kLootReservedMs = 2 * 60'000;  // long enough for players who have fallen to come back for it

// The clock starts again after 49 days. No time here is more than a few minutes ahead, so all others are past.
bool IsPast(uint32_t time) {
    const uint32_t aheadMs = time - ServerNow();
    return aheadMs == 0 || aheadMs > kLootReservedMs + kLiesMs;
}

}  // namespace

void Ground::Show(Player& viewer, uint32_t agent, const LyingItem& lying) {
    viewer.Tell(lying.item.Describe());
    if (!IsPast(lying.reservedUntil))
        viewer.Tell(Message(kItemReserved)
                        .U32(lying.item.id)
                        .U16(lying.reservedFor)
                        .Float(float(lying.reservedUntil - ServerNow()) / 1000));
    viewer.Get<Moving>().ShowItem(agent, lying.item.id, lying.place);
}

// Removes items that were reserved for a player, but that nobody has taken within some minutes.
void Ground::RemoveExpiredItems() const {
    std::erase_if(m_world.Shared<ByAgent>(), [this](const auto& entry) {
        const auto& [agent, lying] = entry;
        if (lying.map != m_player.map || !lying.reservedFor || !IsPast(lying.reservedUntil + kLiesMs)) return false;
        for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().RemoveFromView(agent);
        return true;
    });
}

void Ground::OnEnter() {
    RemoveExpiredItems();
    for (const auto& [agent, lying] : m_world.Shared<ByAgent>())
        if (lying.map == m_player.map) Show(m_player, agent, lying);
}

// Ends the player's reservations, because the next player who enters may get the same number.
void Ground::OnLeave() {
    for (auto& [agent, lying] : m_world.Shared<ByAgent>()) {
        const bool isOwn = lying.map == m_player.map && lying.reservedFor == m_player.number;
        if (!isOwn || IsPast(lying.reservedUntil)) continue;
        lying.reservedUntil = ServerNow();
        for (Player* viewer : OthersInMap()) viewer->Tell(Message(kItemReserved).U32(lying.item.id).U16(0).Float(0));
    }
}

void Ground::Drop(const Item& item, Place place, uint32_t reservedFor, uint32_t holder) {
    if (!item) return;
    ByAgent& all = m_world.Shared<ByAgent>();
    uint32_t agent = kFirstAgent;
    while (all.contains(agent)) ++agent;
    const uint32_t reservedMs = holder ? kLootReservedMs : kReservedMs;
    LyingItem& lying = all[agent];
    lying = {item, m_player.map, place, reservedFor, ServerNow() + (reservedFor ? reservedMs : 0)};
    if (holder) SendToMap(Message(kItemHolder).U16(agent).U16(holder));
    for (Player* viewer : PlayersInMap()) Show(*viewer, agent, lying);
}

void Ground::PickUp(uint32_t itemsAgent, const Item& item) {
    constexpr uint32_t kPicksUp = 39, kBagsAreFull = 100254;
    Bags& bags = m_player.Get<Bags>();
    const bool isCoins = item.kind->type == kTypeCoins;
    if (!isCoins && !bags.HasRoomFor(item)) return Notify(m_player, EncodeText(kBagsAreFull));
    LogPrintfW(kLogNotice, u"game: %s has picked up agent %u", m_player.character.name.c_str(), itemsAgent);
    m_player.Get<Moving>().Halt();  // otherwise clients would show the player walking on to where the item lay
    SendToMap(Message(kItemPickedUp).U32(item.id).U16(m_player.number));
    SendToMap(Message(kEvent).U32(kPicksUp).U32(m_player.number).U32(itemsAgent));
    for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().RemoveFromView(itemsAgent);
    if (isCoins)
        bags.AddGold(item.quantity);
    else
        bags.Give(item);
    m_world.Shared<ByAgent>().erase(itemsAgent);
}

void Ground::OnMessage(const ClientMessage& message) {
    Bags& bags = m_player.Get<Bags>();
    if (Moving::EndsCurrentAction(message)) m_agentToPickUp = 0;
    switch (message.id) {
        case kDropItem: return Drop(bags.Take(message.Number(0), message.Number(1)), m_player.place);
        case kDropGold:
            if (const uint32_t amount = message.Number(0); amount && amount <= bags.Gold()) {
                bags.AddGold(-int64_t(amount));
                Drop(Item::Make("coins", amount), m_player.place);
            }
            return;
        case kPickUpItem: m_agentToPickUp = message.Number(0); return;
    }
}

void Ground::OnTick(uint32_t) {
    constexpr float kReach = 100;
    RemoveExpiredItems();
    if (m_player.Get<Fight>().HasFallen()) m_agentToPickUp = 0;
    const ByAgent& all = m_world.Shared<ByAgent>();
    auto found = all.find(m_agentToPickUp);
    if (found == all.end()) {
        m_agentToPickUp = 0;  // somebody else has taken the item, and a new one may get its number
        return;
    }
    const LyingItem lying = found->second;  // a copy, because PickUp erases the original
    if (lying.map != m_player.map || Distance(lying.place, m_player.place) > kReach) return;
    const uint32_t agent = std::exchange(m_agentToPickUp, 0);
    if (lying.reservedFor == m_player.number || IsPast(lying.reservedUntil)) PickUp(agent, lying.item);
}

bool Ground::OnCommand(std::u16string_view line) {
    if (line != u"loot") return false;
    const std::vector<Player*> others = OthersInMap();
    // If the player is alone, reserves the item for a number that nobody in the map has.
    const uint32_t owner = others.empty() ? m_player.number + 1 : others[0]->number;
    constexpr float kAhead = 120;
    const Place& at = m_player.place;
    Drop(Item::Make("claw"), {at.x + kAhead * std::cos(at.facing), at.y + kAhead * std::sin(at.facing), at.plane},
         owner);
    return true;
}
