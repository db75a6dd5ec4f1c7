#include "sample/servers/Game/Skills.h"

#include <algorithm>

namespace {

constexpr uint32_t kSlots = 8, kSkills = 17;

// Three that everybody has, and those of the profession.
std::vector<uint32_t> FirstBar(uint32_t profession) {
    constexpr uint32_t kProfessionOf[kSkills] = {0, 0, 0, 0, 1, 1, 1, 2, 2, 3, 3, 3, 4, 5, 6, 6, 9};
    std::vector<uint32_t> bar;
    for (uint32_t skill = 1; skill < kSkills; ++skill)
        if (!kProfessionOf[skill] || kProfessionOf[skill] == profession) bar.push_back(skill);
    return bar;
}

}  // namespace

void Skills::OnEnter() {
    const Character& character = m_player.character;
    const uint32_t agent = m_player.number, profession = character.looks >> 20 & 15;
    m_bar = character.skills.empty() ? FirstBar(profession) : character.skills;
    m_bar.resize(kSlots);
    uint32_t known = 0;
    for (const auto& skills : {FirstBar(profession), m_bar})
        for (uint32_t skill : skills) known |= skill && skill < kSkills ? 1u << skill : 0;
    Send(Bytes().U16(56).U32(agent).U8(m_points).U8(m_points));
    Send(Bytes().U16(184).U32(agent).U8(profession).U8(0).U8(0));
    Send(Bytes().U16(220).U16(1).U32(known));
    const uint32_t level = std::max(character.level, 1u), levelBegins = (300 * level + 1400) * (level - 1);
    Send(Bytes().U16(234).U32(levelBegins + 600 + character.experience).Zeros(8 * 4).U32(level).Zeros(5 * 4));
    Bytes bar = Bytes().U16(219).U32(agent).U16(kSlots);
    for (uint32_t skill : m_bar) bar.U32(skill);
    Send(bar.U16(kSlots).Zeros(kSlots * 4).U8(1));
}

// The client has changed its own already.
void Skills::ChangeBar(const ClientMessage& message) {
    if (message.Number(0) != m_player.number) return;
    auto slotOf = [&](size_t field) { return size_t(std::ranges::find(m_bar, message.Number(field)) - m_bar.begin()); };
    if (message.id == 95) {
        if (message.Number(1) >= kSlots || message.Number(2) >= kSkills) return;
        std::ranges::replace(m_bar, message.Number(2), 0u);
        m_bar[message.Number(1)] = message.Number(2);
    } else {
        const size_t one = slotOf(1), other = message.id == 97 ? slotOf(3) : message.Number(3);
        if (one >= kSlots || other >= kSlots) return;
        std::swap(m_bar[one], m_bar[other]);
    }
    Remember([this](Character& character) { character.skills = m_bar; });
}

void Skills::GainExperience(uint32_t amount) {
    Send(Bytes().U16(239).U32(0).U32(amount));
    Remember([&](Character& character) { character.experience += amount; });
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

void Skills::Recharge(uint32_t skill, uint32_t copy, uint32_t seconds) {
    Send(Bytes().U16(228).U32(m_player.number).U16(skill).U32(copy));
    if (!seconds) return;
    Send(Bytes().U16(230).U32(m_player.number).U16(skill).U32(copy).U32(seconds));
    m_recharges.push_back({skill, copy, int32_t(seconds * 1000)});
}

void Skills::Refuse(uint32_t skill, uint32_t copy) { Send(Bytes().U16(227).U32(m_player.number).U16(skill).U32(copy)); }

bool Skills::IsRecharging(uint32_t skill, uint32_t copy) const {
    return std::ranges::any_of(m_recharges, [&](const Recharging& r) { return r.skill == skill && r.copy == copy; });
}

void Skills::OnMessage(const ClientMessage& message) {
    if (!m_player.hasEntered) return;
    switch (message.id) {
        case 13:
        case 15: return ChangeRank(message.Number(1), message.Number(2), message.id == 15);
        case 95:  // a skill is put into a slot, two change places, one moves
        case 97:
        case 98: return ChangeBar(message);

        // Heroes and pets do as they are told: behaviour, target, a hero's flag, the party's.
        case 23: return Send(Bytes().U16(98).U32(message.Number(0)).U32(message.Number(1)));
        case 24: return Send(Bytes().U16(99).U32(message.Number(0)).U32(message.Number(1)));
        case 30: return Send(Bytes().U16(102).U32(message.Number(0)).Add(message.Bytes(1)).U16(message.Number(2)));
        case 31: return Send(Bytes().U16(103).Add(message.Bytes(0)).U16(message.Number(1)));
    }
}

void Skills::OnTick(uint32_t ms) {
    for (Recharging& recharge : m_recharges)
        if ((recharge.msLeft -= int32_t(ms)) <= 0)
            Send(Bytes().U16(231).U32(m_player.number).U16(recharge.skill).U32(recharge.copy));
    std::erase_if(m_recharges, [](const Recharging& recharge) { return recharge.msLeft <= 0; });
}
