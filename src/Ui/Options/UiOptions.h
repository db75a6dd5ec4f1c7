// The options window with its pages: general, graphics, sound, keys, and the places of the game's windows. Whoever
// opens it gives it a dialog's frame and a title; it comes back to where it stood.
#pragma once

#include <vector>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"

FrameProcedure UiOptionsProc;
enum UiOptionsStyle : uint32_t {
    kUiOptionsBeforeGame = 0x400,  // keys and windows can't be set
    kUiOptionsCustomizes = 0x800,  // it opens on the page of the windows
};

// The game view tells which of its children the player can move.
struct UiPlaceableWindow {
    int32_t childId;
    uint32_t record;  // of PrefGetWindow
    bool isListed;    // it can be switched off too
    TextId title;
};
struct UiPlaceableWindows {
    HFrame view = 0;
    std::vector<UiPlaceableWindow> windows;
    int32_t firstFreeId = 0;  // for the handles that are laid over them
};
constexpr UiEventCode<void, UiPlaceableWindows> kUiQueryPlaceableWindows{0x10000167};
constexpr UiEventCode<> kUiCustomizingEnded{0x10000172};
constexpr UiEventCode<bool> kUiCustomizingShown{0x10000173};  // that page is the one in front, or is no longer
