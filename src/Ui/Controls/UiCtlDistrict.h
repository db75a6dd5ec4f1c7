// Controls for choosing one of a map's districts: a list that drops down, and a dialog with all regions and languages.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Kit/UiEvents.h"

FrameProcedure UiCtlDistrictDropProc;
enum UiDistrictDropStyle : uint32_t {
    kUiDistrictFillsWidth = 0x400,
    kUiDistrictTravels = 0x800,  // asks the player, and then broadcasts kUiTravelToDistrict
};
// The list notifies its parent when the player has chosen a district, unless it has the style kUiDistrictTravels. Data:
// UiDistrictChoice.
constexpr uint32_t kUiDistrictChosen = 6;
constexpr CtlMessage<void(UiDistrictChoice)> UiDistrictSetChoice{64};  // for the list and the dialog

FrameProcedure UiCtlDistrictDlgProc;
constexpr uint32_t kUiDistrictDlgButtonSaysTravel = 0x400;  // a style: the button says "Travel"
enum UiDistrictDlgNotify : uint32_t {
    kUiDistrictDlgAccepted = 64,  // data: UiDistrictChoice
    kUiDistrictDlgCancelled = 65,
    kUiDistrictDlgChanged = 66,  // data: UiDistrictChoice
};
