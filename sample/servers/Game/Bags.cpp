#include "sample/servers/Game/Bags.h"

void Bags::OnEnter() {
    constexpr uint32_t kBackpack = 1;
    Send(Bytes().U16(325).U16(0).U8(0));
    Send(Bytes().U16(320).U16(0).U8(kBackpack).U8(0).U16(1).U8(20).U32(0));
}
