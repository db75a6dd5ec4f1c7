// The options window with its pages: general, graphics, sound, keys, and the positions of the game's windows. The
// caller gives it a dialog's frame and a title. It opens where the player left it.
#pragma once

#include <vector>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"

FrameProcedure UiOptionsProc;
enum UiOptionsStyle : uint32_t {
    kUiOptionsBeforeGame = 0x400,  // the pages for keys and windows are disabled
    kUiOptionsCustomizes = 0x800,  // opens at the page for the game's windows
};

// The game view lists those of its children that the player can move.
struct UiPlaceableWindow {
    int32_t childId;
    uint32_t preference;  // the number for PrefGetWindow
    bool isListed;        // the player can also switch the window off
    TextId title;
};
struct UiPlaceableWindows {
    HFrame view = 0;
    std::vector<UiPlaceableWindow> windows;
    int32_t firstFreeId = 0;  // the first id for the handles over the windows
};
constexpr UiEventCode<void, UiPlaceableWindows> kUiQueryPlaceableWindows{0x10000167};
constexpr UiEventCode<> kUiCustomizingEnded{0x10000172};
constexpr UiEventCode<bool> kUiCustomizingShown{0x10000173};  // whether the page for the game's windows is in front
