// What is new in the game: the announcements that the login server has sent, in file 10, and those that come back with
// the seasons and the weeks. A section of the file is one announcement:
//
//     [Harvest]
//     exact = LangEnglish LocEurope   ; for those to whom all of these apply,
//     partial = LangFrench LangGerman ; and one of these
//     header = "Harvest in the valley"
//     text = "Until Sunday. <a=1>https://www.quellmark.example/harvest</a>"
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Types.h"

struct UiAnnouncement {  // coded strings
    std::u16string header, text;
};
// For a player with this language and login server, at a time of TimeGetUnixSeconds.
std::vector<UiAnnouncement> UiAnnouncementsGet(uint32_t language, int32_t region, uint32_t time);
