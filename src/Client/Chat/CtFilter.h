// What other players say passes this filter before it is shown. Filter their words, never the markup around them.
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Types.h"

// Masks the built-in words of a level (PrefGetChatFilterLevel). Unless that is 0, the lists of the message of the day
// and of the player's "ChatFilter.ini" follow, once the message of the day has come.
void CtFilterText(std::u16string& text, uint32_t level);

// Such lists are sections of profiles:
//
//     [ChatFilter]
//     darn = Censor             ; becomes dashes
//     cheap gold = Suppress     ; the whole text becomes empty
struct CtFilterLists {
    std::vector<std::u16string> censored, suppressed;
};
bool CtFilterLoadLists(CtFilterLists& lists, const char16_t* fileName);  // adds to them
void CtFilterApplyLists(const CtFilterLists& lists, std::u16string& text);
