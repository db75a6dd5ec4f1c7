#include "sample/servers/Game/People.h"

#include <utility>

namespace {

void Introduce(const Player& player, Player& to) {
    constexpr uint32_t kLevel = 36, kEnergy = 41, kHealth = 42;
    const uint32_t number = player.number;
    to.Tell(Bytes()
                .U16(89)
                .U32(number)
                .U32(number)
                .U32(player.character.looks)
                .U8(0)
                .U32(0)
                .U32(0)
                .CountedText(player.character.name));
    to.Tell(Bytes().U16(160).U32(kLevel).U32(number).U32(1));
    to.Tell(Bytes().U16(160).U32(kEnergy).U32(number).U32(20));
    to.Tell(Bytes().U16(160).U32(kHealth).U32(number).U32(100));
}

}  // namespace

void People::OnEnter() {
    Send(Bytes().U16(32).U32(m_lastTick = ServerNow()));
    Send(Bytes().U16(243).U32(kPlayersSide));
    Introduce(m_player, m_player);
    Send(Bytes().U16(157).U32(m_player.number).U32(100));  // morale
    Send(Bytes().U16(182).U16(0));                         // the character has no preferences of its own
    for (Player* other : Neighbours()) {
        Introduce(*other, m_player);
        Introduce(m_player, *other);
    }
}

void People::OnLeave() {
    for (Player* other : Neighbours()) {
        for (uint32_t message : {34, 249, 90})  // the agent, what it can do, the player
            other->Tell(Bytes().U16(message).U32(m_player.number));
    }
}

void People::Tick() {
    const uint32_t now = ServerNow();
    if (m_silentUntil && int32_t(now - *m_silentUntil) < 0) return;
    m_silentUntil.reset();
    Send(Bytes().U16(31).U32(now - std::exchange(m_lastTick, now)));
}
