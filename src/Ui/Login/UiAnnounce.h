// The news on the login screen: the announcements that the login server has sent, in file 10, and those for seasons and
// the current week. Each section of the file is one announcement:
//
//     [Harvest]
//     exact = LocEurope               ; for players to whom all of these apply,
//     partial = LangFrench LangGerman ; and at least one of these
//     header = "Harvest in the valley"
//     text = "Until Sunday. <a=1>https://www.quellmark.example/harvest</a>"
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Types.h"

struct UiAnnouncement {  // coded strings
    std::u16string header, text;
};
// Returns the announcements for a player with this language, and a login server in this region. `time` is a value of
// TimeGetUnixSeconds.
std::vector<UiAnnouncement> UiAnnouncementsGet(uint32_t language, int32_t region, uint32_t time);
