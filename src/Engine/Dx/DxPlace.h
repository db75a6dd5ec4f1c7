// Where the game's picture lies: from the screens that there are, and what the player wishes, to what is shown.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Host/HostWindow.h"

struct DxLook {
    GrDevMode mode = GrDevMode::kWindowed;
    bool isBorderless = false;
    bool CoversScreen() const { return mode == GrDevMode::kFullScreen || isBorderless; }
    bool operator==(const DxLook&) const = default;
};

struct DxWish {
    DxLook look;
    HostRect left = {0, 0, 1024, 768};  // where the window is, or was left; at 0, 0 it never was anywhere
    HostBorder border{};                // around that
    bool isThere = false;               // it is: its user may have pushed it partly off the screen
    ImgSize chosenFull;                 // none: the screen's own
    uint32_t rate = 0;                  // of a full screen. 0: the screen's own
};

struct DxPlace {
    size_t screen = 0;
    HostRect window{};
    ImgSize picture;  // it fills the window
    uint32_t rate = 0;
    bool operator==(const DxPlace&) const = default;
};

DxPlace DxFindPlace(std::span<const HostScreen> screens, const DxWish& wish);

// What a full screen can be there, the screen's own size first.
std::vector<GrDisplayMode> DxListModes(const HostScreen& screen);
