// Chooses the screen, the window's place and the picture's size from the available screens and the player's settings.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Host/HostWindow.h"

struct DxWindowStyle {
    GrDevMode mode = GrDevMode::kWindowed;
    bool isBorderless = false;
    bool CoversScreen() const { return mode == GrDevMode::kFullScreen || isBorderless; }
    bool operator==(const DxWindowStyle&) const = default;
};

struct DxWish {
    DxWindowStyle style;
    HostRect lastPlace = {0, 0, 1024, 768};  // where the user has left the window; at 0, 0: it has no place yet
    HostFrameSize frameSize{};
    bool mayStay = false;  // the window is at `lastPlace` now, and may stay there even if it is partly off the screen
    ImgSize chosenFull;    // the resolution that the player has chosen for full screen; none: the screen's own
    uint32_t rate = 0;     // the refresh rate in full screen; 0: the screen's own
};

struct DxWindowPlace {
    size_t screen = 0;  // index
    HostRect window{};
    ImgSize picture;  // the picture is stretched over the window
    uint32_t rate = 0;
    bool operator==(const DxWindowPlace&) const = default;
};

DxWindowPlace DxFindPlace(std::span<const HostScreen> screens, const DxWish& wish);

// Lists the display modes of a full screen, the screen's own size first.
std::vector<GrDisplayMode> DxListModes(const HostScreen& screen);
