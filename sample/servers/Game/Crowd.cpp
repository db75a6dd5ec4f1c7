#include "sample/servers/Game/Crowd.h"

#include "sample/servers/Common/Outfit.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/PlayerBasics.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kFirstAgent = 1000, kVisitors = 200;  // real players have lower numbers

// Returns a random place around the fountain.
Place AnyPlace() {
    const uint32_t east = MakeRandom() % 1700, north = MakeRandom() % 1300;  // from the square's south-western corner
    return {float(east) - 850, float(north) - 1000, 0};
}

std::u16string NameOf(uint32_t visitor) {
    constexpr std::u16string_view kFirstNames[] = {u"Alva", u"Bertil", u"Clio",  u"Doran", u"Edda",  u"Falk", u"Greta",
                                                   u"Hale", u"Ines",   u"Joris", u"Katja", u"Lorin", u"Maud", u"Nils"};
    constexpr std::u16string_view kLastNames[] = {u"Ashdown", u"Birch",  u"Crane",  u"Dale",   u"Ferry",
                                                  u"Gull",    u"Heath",  u"Ivory",  u"Kettle", u"Loom",
                                                  u"Marsh",   u"Netter", u"Oakley", u"Pike",   u"Quay"};
    return std::u16string(kFirstNames[visitor % std::size(kFirstNames)]) + u' ' +
           std::u16string(kLastNames[visitor / std::size(kFirstNames)]);
}

uint32_t LooksOf(uint32_t visitor) {
    constexpr uint32_t kFaces[] = {0x1000420, 0x1000C21, 0x1008040, 0x1000000, 0x1008481};
    const uint32_t profession = 1 + visitor / 2 % 10;  // halved, or each profession would always have the same face
    return kFaces[visitor % std::size(kFaces)] | profession << 20;
}

}  // namespace

bool Crowd::OnCommand(std::u16string_view line) {
    if (line != u"crowd") return false;
    m_isHere = !m_isHere;
    for (uint32_t visitor = 0; visitor < kVisitors; ++visitor) {
        if (m_isHere)
            Arrive(kFirstAgent + visitor);
        else
            m_player.Get<Moving>().RemoveFromView(kFirstAgent + visitor);
    }
    return true;
}

void Crowd::Arrive(uint32_t agent) {
    const uint32_t visitor = agent - kFirstAgent;
    Send(Message(kPlayerDescribed)
             .U32(agent)
             .U32(agent)
             .U32(LooksOf(visitor))
             .U8(0)
             .U32(0)
             .U32(0)
             .CountedText(NameOf(visitor)));
    Send(Message(kEvent).U32(kMaxHealth).U32(agent).U32(PlayersHealth(1)));
    m_player.Get<Moving>().ShowPlayer(agent, AnyPlace());
    Dress(agent);
}

void Crowd::Dress(uint32_t agent) {
    Bytes worn = Message(kWornItems).U32(agent);
    // Takes the set and the dye of any profession, in the cut of the visitor's own.
    std::vector<Item> armour = Bags::MakeFirstArmour(1 + MakeRandom() % 10);
    for (uint32_t slot : kSlotsAsTold) {
        Item& item = armour[slot];
        item.profession = ProfessionOfLooks(LooksOf(agent - kFirstAgent));
        if (item) Send(item.Describe());
        worn.U32(item.id);
    }
    Send(worn);
}

void Crowd::Speak(uint32_t agent) {
    constexpr uint32_t kFirstLine = 100353, kLines = 5;  // the id of the first text, and the number of texts
    constexpr uint32_t kAll = 3;
    BeginChatLine(m_player, EncodeText(kFirstLine + MakeRandom() % kLines));
    Send(Message(kPlayerLine).U16(agent).U8(kAll));
}

void Crowd::OnTick(uint32_t ms) {
    constexpr uint32_t kTurnMs = 50, kTurnsBetweenLines = 40, kTurnsBetweenClothes = 20;
    if (!m_isHere) return;
    for (m_sinceTurnMs += ms; m_sinceTurnMs >= kTurnMs; m_sinceTurnMs -= kTurnMs) {
        const uint32_t agent = kFirstAgent + MakeRandom() % kVisitors;
        m_player.Get<Moving>().Walk(agent, AnyPlace());
        ++m_turns;
        if (m_turns % kTurnsBetweenLines == 0) Speak(agent);
        if (m_turns % kTurnsBetweenClothes == 0) Dress(agent);
    }
}
