#include "sample/servers/Game/Party.h"

void Party::OnEnter() {
    constexpr uint32_t kOwnParty = 1;
    Send(Bytes().U16(464).U16(kOwnParty));
    Send(Bytes().U16(457).U16(kOwnParty).U16(m_player.number).U8(3));
    Send(Bytes().U16(465).U16(kOwnParty));
    Send(Bytes().U16(432).U16(kOwnParty).U8(1));
}
