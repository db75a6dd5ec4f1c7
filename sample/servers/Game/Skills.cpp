#include "sample/servers/Game/Skills.h"

#include "sample/servers/Game/Moving.h"

void Skills::OnEnter() {
    constexpr uint32_t kFirstThree = 0b1110;
    const uint32_t agent = m_player.number, profession = m_player.character.looks >> 20 & 15;
    Send(Bytes().U16(56).U32(agent).U8(m_points).U8(m_points));
    Send(Bytes().U16(184).U32(agent).U8(profession).U8(0).U8(0));
    Send(Bytes().U16(220).U16(1).U32(kFirstThree));
    Send(Bytes().U16(234).U32(600).Zeros(8 * 4).U32(1).Zeros(5 * 4));  // experience, and the level
    Send(Bytes().U16(219).U32(agent).U16(3).U32(1).U32(2).U32(3).U16(3).Zeros(12).U8(1));
}

void Skills::ChangeRank(uint32_t change, uint32_t attribute, bool raises) {
    constexpr uint32_t kCosts[] = {1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};
    if (attribute > 50) return;
    uint32_t& rank = m_ranks[attribute];
    if (raises && rank < std::size(kCosts) && kCosts[rank] <= m_points) m_points -= kCosts[rank++];
    if (!raises && rank) m_points += kCosts[--rank];
    Send(Bytes().U16(55).U32(m_player.number).U32(change));
    Send(Bytes().U16(57).U32(m_player.number).U8(m_points));
    Send(Bytes().U16(60).U32(m_player.number).U8(attribute).U8(rank).U8(rank));
}

// What it does is up to a scene.
void Skills::Use(uint32_t skill, uint32_t copy) {
    constexpr uint32_t kSeconds = 4;
    m_player.Get<Moving>().Halt();
    Send(Bytes().U16(228).U32(m_player.number).U16(skill).U32(copy));
    Send(Bytes().U16(230).U32(m_player.number).U16(skill).U32(copy).U32(kSeconds));
    m_recharges.push_back({skill, copy, kSeconds * 1000});
}

void Skills::OnMessage(const ClientMessage& message) {
    if (!m_player.hasEntered) return;
    switch (message.id) {
        case 13:
        case 15: return ChangeRank(message.Number(1), message.Number(2), message.id == 15);
        case 43:
        case 74: return Use(message.Number(0), message.Number(1));

        // Heroes and pets do as they are told: behaviour, target, a hero's flag, the party's.
        case 23: return Send(Bytes().U16(98).U32(message.Number(0)).U32(message.Number(1)));
        case 24: return Send(Bytes().U16(99).U32(message.Number(0)).U32(message.Number(1)));
        case 30: return Send(Bytes().U16(102).U32(message.Number(0)).Add(message.Bytes(1)).U16(message.Number(2)));
        case 31: return Send(Bytes().U16(103).Add(message.Bytes(0)).U16(message.Number(1)));
    }
}

void Skills::OnTick(uint32_t ms) {
    for (Recharge& recharge : m_recharges)
        if ((recharge.msLeft -= int32_t(ms)) <= 0)
            Send(Bytes().U16(231).U32(m_player.number).U16(recharge.skill).U32(recharge.copy));
    std::erase_if(m_recharges, [](const Recharge& recharge) { return recharge.msLeft <= 0; });
}
