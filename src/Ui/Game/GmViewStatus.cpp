// Where the player is connected to, and how well.
#include "Client/Mission/MsCli.h"
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmStatusTopic = {
    .hud =
        {
            {.id = kGmDistrict,
             .proc = nullptr,
             .name = u"District",
             .title = 736,
             .mode = kGmAlways,
             .preference = 9,
             .style = 2048,
             .isWanted = [] { return MsCliGetInstanceType() == kInstanceTown && MsCliGetDistrictNumber(); }},
            {kGmDownloadStatus, nullptr, u"DnStat", 57883, kGmAlways, 10},
        },
};
