// The message of the day, which is file 10 of the data archive. The login server sends a new message if its own differs
// from the stored one.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

void GcMotdStart();
void GcMotdStop();
uint32_t GcMotdGetCrc();  // the checksum of the stored message; 0: no message is stored

// Receives a message in pieces. An empty piece marks the end of the message.
class GcMotd {
public:
    void Add(std::span<const uint8_t> piece);

private:
    Array<uint8_t> m_packed = Array<uint8_t>(256);
    bool m_isTooLong = false;
};
