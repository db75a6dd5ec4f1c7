#include "sample/servers/Game/Moving.h"

#include "sample/servers/Game/People.h"

void Moving::OnEnter() {
    constexpr float kSpeed = 288, kRadius = 12;
    const uint32_t number = m_player.number;
    const Place& place = m_player.place;
    Send(Bytes()
             .U16(33)
             .U32(number)
             .U32(0x30000000 + number)
             .U8(1)
             .U8(0)
             .Float(place.x)
             .Float(place.y)
             .U16(place.plane)
             .Float(1)  // facing
             .Float(0)
             .U8(0)
             .Float(kSpeed)
             .Float(1)
             .Float(kRadius)
             .U32(kPlayersSide)
             .Float(kRadius)
             .U32(0)  // it stands
             .U32(0)
             .U32(ServerNow())
             .Zeros(36));
    Send(Bytes().U16(35).U32(number).U32(3));
}
