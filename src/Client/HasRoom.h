// Limits the size of each list that the server fills.
//
//     if (GameMsgRequire(HasRoom(offers))) offers.push_back(offer);
#pragma once

#include <utility>

#include "Net/Client/GameMsg.h"

bool HasRoom(const auto& list, size_t most = 0x10000) { return list.size() < most; }

// For tables: an entry that exists already needs no more room.
bool HasRoomFor(const auto& table, const auto& key, size_t most = 0x10000) {
    return table.contains(key) || HasRoom(table, most);
}

// Takes the contents of a list that has arrived in pieces. A full list may lack its end, so it is dropped as a whole.
// In that case, the log names the calling function (`handler`).
template <class List>
List TakeUnlessTruncated(List& list, const char* handler = __builtin_FUNCTION()) {
    List whole = std::exchange(list, {});
    return GameMsgRequire(HasRoom(whole), handler) ? whole : List();
}
