// Where the player is connected to, and how well.
#include "Client/Mission/MsCli.h"
#include "Net/Client/GcTravel.h"
#include "Settings/Param.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Hud/GmHud.h"

namespace {

void ShowDistrict(int32_t number) {
    GmViewSend(kGmDistrict, UiDistrictSetChoice,
               {MsCliGetMapId(), GcGetCurrentRegion(), uint32_t(MsCliGetDistrictLanguage()), uint32_t(number)});
}

}  // namespace

extern const GmTopic kGmStatusTopic = {
    .hud =
        {
            {.id = kGmDistrict,
             .proc = UiCtlDistrictDropProc,
             .name = u"District",
             .title = 736,
             .mode = kGmAlways,
             .preference = 9,
             .style = kUiDistrictTravels,
             .isWanted = [] { return MsCliGetInstanceType() == kInstanceTown && MsCliGetDistrictNumber() > 0; }},
            {kGmDownloadStatus, DnStatProc, u"DnStat", 57883, kGmAlways, 10},
            {.id = kGmPerf,
             .proc = GmPerfProc,
             .name = u"Perf",
             .title = kTextNone,
             .mode = kGmAlways,
             .sortKey = 8,
             .isWanted = [] { return bool(ParamGetFlag(kParamPerf)); }},
        },
    .notices = {GmOn(kMsDistrictChanged, ShowDistrict)},
    .begin = [] { ShowDistrict(MsCliGetDistrictNumber()); },
};
