// The user's time zone.
#pragma once

#include <cstdint>

int32_t HostLocalOffset(int64_t unixSeconds);  // how many seconds local time is ahead of UTC at that moment
