// Choosing one of a map's districts: from a list that drops down, or from all regions and languages in a dialog.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Kit/UiEvents.h"

FrameProcedure UiCtlDistrictDropProc;
enum UiDistrictDropStyle : uint32_t {
    kUiDistrictFillsWidth = 0x400,
    kUiDistrictTravels = 0x800,  // it asks the player, and posts kUiTravelToDistrict
};
constexpr uint32_t kUiDistrictChosen = 6;  // without that style the parent is notified. Data: UiDistrictChoice
constexpr CtlMessage<void(UiDistrictChoice)> UiDistrictSetChoice{64};  // of both

FrameProcedure UiCtlDistrictDlgProc;
constexpr uint32_t kUiDistrictDlgTravels = 0x400;  // a style: its button says so
enum UiDistrictDlgNotify : uint32_t {
    kUiDistrictDlgAccepted = 64,  // data: UiDistrictChoice
    kUiDistrictDlgCancelled = 65,
    kUiDistrictDlgChanged = 66,  // data: UiDistrictChoice
};
