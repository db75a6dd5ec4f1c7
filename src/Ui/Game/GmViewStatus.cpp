// The player's district, the state of the download, and the performance display.
#include "Client/Mission/MsCli.h"
#include "Net/Client/GcTravel.h"
#include "Settings/Param.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Hud/GmHud.h"

namespace {

bool IsInDistrict() { return MsCliGetInstanceType() == kInstanceTown && MsCliGetDistrictNumber() > 0; }

void ShowDistrict(int32_t number) {
    GmViewSend(kGmDistrict, UiDistrictSetChoice,
               {MsCliGetMapId(), GcGetCurrentRegion(), uint32_t(MsCliGetDistrictLanguage()), uint32_t(number)});
}

}  // namespace

extern const GmTopic kGmStatusTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmDistrict, UiCtlDistrictDropProc, u"District", 736, kGmAlways, kGmPrefDistrict,
             GmHudOptions{.style = kUiDistrictTravels, .isWanted = IsInDistrict}},
            {kGmDownloadStatus, DnStatProc, u"DnStat", 57883, kGmAlways, kGmPrefDownloadStatus},
            {kGmPerf, GmPerfProc, u"Perf", kTextNone, kGmAlways, kGmNoPreference,
             GmHudOptions{.sortKey = 8, .isWanted = [] { return bool(ParamGetFlag(kParamPerf)); }}},
        },
    .notices = {GmOn(kMsDistrictChanged, ShowDistrict)},
    .begin = [] { ShowDistrict(MsCliGetDistrictNumber()); },
};
