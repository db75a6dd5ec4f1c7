// Nothing that the server fills grows without end.
//
//     if (GameMsgRequire(HasRoom(offers))) offers.push_back(offer);
#pragma once

#include <cstddef>

bool HasRoom(const auto& list, size_t most = 0x10000) { return list.size() < most; }
