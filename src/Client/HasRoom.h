// Nothing that the server fills grows without end.
//
//     if (GameMsgRequire(HasRoom(offers))) offers.push_back(offer);
#pragma once

#include <utility>

#include "Net/Client/GameMsg.h"

bool HasRoom(const auto& list, size_t most = 0x10000) { return list.size() < most; }

// In a table: an entry that is there already takes no more room.
bool HasRoomFor(const auto& table, const auto& key, size_t most = 0x10000) {
    return table.contains(key) || HasRoom(table, most);
}

// What has come piece by piece. Without room for another one it may lack its end: then it is dropped whole.
template <class List>
List TakeWhole(List& list, const char* handler = __builtin_FUNCTION()) {
    List whole = std::exchange(list, {});
    return GameMsgRequire(HasRoom(whole), handler) ? whole : List();
}
