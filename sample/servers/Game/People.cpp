#include "sample/servers/Game/People.h"

void People::OnEnter() {
    constexpr uint32_t kHealth = 42, kEnergy = 41;
    const uint32_t number = m_player.number, looks = m_player.character.looks, profession = looks >> 20 & 15;
    Send(Bytes().U16(32).U32(ServerNow()));
    Send(Bytes().U16(243).U32(kPlayersSide));
    Send(Bytes().U16(89).U32(number).U32(number).U32(looks).U8(0).U32(0).U32(0).CountedText(m_player.character.name));
    Send(Bytes().U16(56).U32(number).U8(0).U8(0));
    Send(Bytes().U16(184).U32(number).U8(profession).U8(0).U8(0));
    Send(Bytes().U16(219).U32(number).U16(0).U16(0).U8(1));
    Send(Bytes().U16(160).U32(kEnergy).U32(number).U32(20));
    Send(Bytes().U16(160).U32(kHealth).U32(number).U32(100));
}

void People::OnTick(uint32_t ms) { Send(Bytes().U16(31).U32(ms)); }
