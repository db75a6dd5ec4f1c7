// Filters what other players say, before it is shown. Filter only their words, never the markup around them.
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Types.h"

// Masks the words that are built in for `level` (PrefGetChatFilterLevel). Above level 0, this also applies the lists in
// the message of the day and in the player's "ChatFilter.ini", as soon as the message of the day has arrived.
void CtFilterText(std::u16string& text, uint32_t level);

// The lists are read from a section in the format of .ini files:
//
//     [ChatFilter]
//     darn = Censor             ; becomes dashes
//     cheap gold = Suppress     ; the whole text becomes empty
struct CtFilterLists {
    std::vector<std::u16string> censored, suppressed;
};
// Adds a file's lists to `lists`. Returns false if the file can't be read.
bool CtFilterLoadLists(CtFilterLists& lists, const char16_t* fileName);
void CtFilterCensorOrSuppress(const CtFilterLists& lists, std::u16string& text);
