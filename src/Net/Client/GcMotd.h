// The message of the day: file 10 of the data archive. The login server sends a new one if it differs from ours.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// The file with the stored message. It stays open until GcMotdGetCrc has read it.
void GcMotdOpenFile();
void GcMotdCloseFile();
uint32_t GcMotdGetCrc();  // of the stored message; 0: there is none

// Receives a message in pieces, and stores it. An empty piece ends the message.
class GcMotd {
public:
    void AddOrFinish(std::span<const uint8_t> piece);

private:
    Array<uint8_t> m_packed = Array<uint8_t>(256);
    bool m_isTooLong = false;
};
