// The message of the day: file 10 of the data archive. The login server sends it when ours is another one.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

void GcMotdStart();
void GcMotdStop();
uint32_t GcMotdGetCrc();  // of the stored message; 0: there is none

// A message on its way, in pieces. An empty one ends it.
class GcMotd {
public:
    void Add(std::span<const uint8_t> piece);

private:
    Array<uint8_t> m_packed = Array<uint8_t>(256);
    bool m_isTooLong = false;
};
