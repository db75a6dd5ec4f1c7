// The part of DxDev.h for the game's window: its place, its cursor, and the input that affects the picture.
#include <algorithm>
#include <array>

#include "Base/rtl/Str.h"
#include "Engine/Dx/DxDev.h"
#include "Engine/Graphics/GrDevice.h"
#include "Platform/Dialog/DnPicture.h"
#include "Platform/OsInput.h"

namespace {

// Writes settings. With `tellBackEnd`, they count as changed, so the graphics layer will apply them.
void Store(DxDevice& device, std::initializer_list<std::pair<GrDevSetting, int32_t>> values, bool tellBackEnd) {
    for (const auto& [setting, value] : values)
        device.layer.deviceSetSetting(device.id, device.window.mode, setting, uint32_t(value), tellBackEnd);
}

// Switches to another window mode, or back if the device can't do that.
void SwitchMode(DxDevice& device, GrDevMode mode) {
    const GrDevMode before = device.window.mode;
    device.layer.deviceSetMode(device.id, mode, kGrAlreadyKnown);
    if (DxDeviceApplySettings(device, kDxDirtyDevice)) return;
    device.layer.deviceSetMode(device.id, before, kGrAlreadyKnown);
    DxDeviceApplySettings(device, kDxDirtyDevice);
}

bool IsBorderless(const DxDevice& device) {
    return device.backEnd.version == 9 && device.window.mode == GrDevMode::kWindowed &&
           DxGetSetting(device, GrDevSetting::kBorderless);
}

void RunShortcut(DxDevice& device, const HostInput& input) {
    constexpr int32_t kEnter = 0x1C, kF4 = 0x3E;  // scan codes
    if (!(input.modifiers & kHostAlt) || input.isRepeat) return;
    if (input.value == kEnter)
        SwitchMode(device,
                   device.window.mode == GrDevMode::kFullScreen ? GrDevMode::kWindowed : GrDevMode::kFullScreen);
    else if (input.value == kF4)
        OsInputPost({.kind = OsInputKind::kClose});
}

void PressHudKey(DxDevice& device, const HostInput& input) {
    if (!device.hud) return;
    if (input.modifiers & kHostAlt)
        DxPerfHudFlipToggleOfGraph(device, char16_t(input.value));
    else if (input.value == u'\t')
        DxPerfHudCycle(device, input.modifiers & kHostShift);
}

void PostSize(const ImgSize& size) {
    OsInputPost({.kind = OsInputKind::kResized, .x = int32_t(size.width), .y = int32_t(size.height)});
}

// The settings for a place. Each comes with a reference to the member of `place` that belongs to it.
std::array<std::pair<GrDevSetting, int32_t&>, 4> PlaceSettings(HostRect& place) {
    using enum GrDevSetting;
    return {{{kLeft, place.x}, {kTop, place.y}, {kWidth, place.width}, {kHeight, place.height}}};
}

HostRect& StoredPlace(DxWindow& window) {
    return window.mode == GrDevMode::kFullScreen ? window.storedFullScreen : window.storedWindowed;
}

// Updates the window's DxWish from the settings. `stored` is the place that the device last wrote to the settings. If
// the settings differ from `stored`, the game or the player has asked for another place.
void ReadWish(DxDevice& device) {
    DxWindow& window = device.window;
    DxWish& wish = window.wish;
    wish.style = {window.mode, IsBorderless(device)};
    wish.rate = DxGetSetting(device, GrDevSetting::kRefreshRate);
    const HostRect& stored = StoredPlace(window);
    HostRect now = stored;
    for (auto [setting, value] : PlaceSettings(now)) value = int32_t(DxGetSetting(device, setting, uint32_t(value)));
    if (now == stored) return;
    if (window.mode != GrDevMode::kFullScreen) {
        wish.lastPlace = now;
        return;
    }
    const ImgSize size = {uint32_t(now.width), uint32_t(now.height)};
    if (window.WasEverShown()) {
        // If the player chooses the screen's own size, `chosenFull` stays empty, because another screen may have
        // another size.
        wish.chosenFull = size == window.modes.front().size ? ImgSize{} : size;
    } else {
        wish.chosenFull = size;
        // The position tells on which screen to start.
        wish.lastPlace.x = now.x;
        wish.lastPlace.y = now.y;
    }
}

void WritePlaceToSettings(DxDevice& device) {
    const DxWindowPlace& place = device.window.place;
    const bool isFull = device.window.mode == GrDevMode::kFullScreen;
    HostRect& stored = StoredPlace(device.window);
    stored = isFull ? HostRect{0, 0, int32_t(place.picture.width), int32_t(place.picture.height)} : place.window;
    for (auto [setting, value] : PlaceSettings(stored)) Store(device, {{setting, value}}, kGrAlreadyKnown);
}

// Called when the user or the desktop has moved or resized the window, or has switched it to or from full screen.
// Returns true if the game shouldn't get the event. The game is informed anyway when the picture's size changes.
bool FollowWindow(DxDevice& device, const HostInput& input) {
    DxWindow& window = device.window;
    const bool coversScreen = window.reportedStyle.CoversScreen();
    if (HostWindowIsFullScreen(window.host) != coversScreen) {
        // Otherwise, a borderless window would cover the screen again at once.
        device.layer.deviceSetSetting(device.id, GrDevMode::kWindowed, GrDevSetting::kBorderless, false,
                                      kGrAlreadyKnown);
        SwitchMode(device, coversScreen ? GrDevMode::kWindowed : GrDevMode::kFullScreen);
        return true;
    }
    if (coversScreen) {
        // The desktop may have moved the window to another screen.
        if (HostWindowGetPlace(window.host) != window.place.window) DxDeviceApplySettings(device, kGrDirtySize);
        return true;
    }
    if (input.kind == HostInputKind::kMoved) {
        Store(device, {{GrDevSetting::kLeft, input.x}, {GrDevSetting::kTop, input.y}}, kGrTellBackEnd);
    } else {
        Store(device, {{GrDevSetting::kWidth, input.x}, {GrDevSetting::kHeight, input.y}}, kGrTellBackEnd);
        window.reportedSize = {uint32_t(input.x), uint32_t(input.y)};  // the game gets this event
    }
    return false;
}

// Handles an event of the window. Returns true if the game shouldn't get the event.
bool DxWindowProc(const HostInput& input, UserWord owner) {
    DxDevice& device = *reinterpret_cast<DxDevice*>(owner);
    DxWindow& window = device.window;
    const bool isFullScreen = window.mode == GrDevMode::kFullScreen;
    switch (input.kind) {
        case HostInputKind::kMoved:
        case HostInputKind::kResized: return FollowWindow(device, input);
        case HostInputKind::kRestored:
            PostSize(window.reportedSize);  // the game was told 0 x 0 when the window was minimised
            return true;
        case HostInputKind::kMaximized:
            HostWindowRestore(window.host);  // the game is either in a normal window or in full screen
            SwitchMode(device, GrDevMode::kFullScreen);
            break;
        case HostInputKind::kScreenChanged:
            if (window.WasEverShown()) DxDeviceApplySettings(device, kGrDirtySize | kGrDirtyColorDepth);
            break;
        case HostInputKind::kFocusGained: HostCursorSetConfined(window.host, isFullScreen); break;
        case HostInputKind::kFocusLost: HostCursorSetConfined(window.host, false); break;
        case HostInputKind::kKeyDown: RunShortcut(device, input); break;
        case HostInputKind::kCharacter: PressHudKey(device, input); break;
        default: break;
    }
    return false;
}

}  // namespace

bool DxWindowCreate(DxDevice& device) {
    // The window first covers the work area. Without a window manager, it keeps this size, even in full screen.
    const HostRect place = HostScreenList(nullptr).front().workArea;
    char title[256];
    StrToAnsi(title, device.layer.deviceGetTitle(device.id), sizeof title);
    HostWindow* host = HostWindowCreate(title, place, kHostWindowResizable | kHostWindowHidden | kHostWindowOpenGl);
    if (!host) return false;
    device.window.host = host;
    uint32_t icon[kDnIconSize * kDnIconSize];
    DnPictureIcon(icon);
    HostWindowSetIcon(host, {icon, kDnIconSize, kDnIconSize, kDnIconSize});
    OsInputAttach(host, DxWindowProc, reinterpret_cast<UserWord>(&device));
    return true;
}

void DxWindowDestroy(DxDevice& device) {
    HostWindow* host = std::exchange(device.window.host, nullptr);
    if (!host) return;
    HostCursorSetConfined(host, false);
    HostCursorSetArrow();
    OsInputDetach(host);
    HostWindowClose(host);
}

void DxWindowChoosePlace(DxDevice& device) {
    DxWindow& window = device.window;
    ReadWish(device);
    // A copy, because in full screen, `window.wish` keeps the place to which the window will return.
    DxWish wish = window.wish;
    const bool coversScreen = wish.style.CoversScreen();
    std::vector<HostScreen> screens = HostScreenList(window.host);
    wish.frameSize = HostWindowGetFrameSize(window.host);
    // In full screen, the desktop may have moved the window, so this asks where it is. Otherwise, the window stays
    // where the user has put it until the screens change.
    wish.mayStay = window.WasEverShown() && window.reportedStyle.CoversScreen() == coversScreen &&
                   (coversScreen || screens == window.screens);
    if (wish.mayStay && coversScreen) wish.lastPlace = HostWindowGetPlace(window.host);
    window.place = DxFindPlace(screens, wish);
    if (!coversScreen) window.wish.lastPlace = window.place.window;
    window.modes = DxListModes(screens[window.place.screen]);
    window.screens = std::move(screens);
    WritePlaceToSettings(device);
}

void DxWindowMoveAndShow(DxDevice& device) {
    DxWindow& window = device.window;
    const auto& [screen, place, picture, rate] = window.place;
    const DxWindowStyle style = window.wish.style;
    // In full screen, the window covers the screen that it is on, so it may have to move to another screen first.
    const bool isOnScreen = HostScreenUnder(window.screens, HostWindowGetPlace(window.host)) == screen;
    if (!style.CoversScreen() || !isOnScreen) {
        HostWindowSetFullScreen(window.host, false, 0);
        HostWindowSetPlace(window.host, place);
    }
    if (style.CoversScreen()) HostWindowSetFullScreen(window.host, true, rate);
    HostWindowSetPictureSize(window.host, int32_t(picture.width), int32_t(picture.height));
    if (window.mode == GrDevMode::kOwnSize)
        HostWindowHide(window.host);
    else
        HostWindowShow(window.host);
    HostCursorSetConfined(window.host, window.mode == GrDevMode::kFullScreen && HostWindowHasFocus(window.host));
    if (window.reportedSize == picture && window.reportedStyle == style) return;
    window.reportedSize = picture;
    window.reportedStyle = style;
    PostSize(picture);
}

// Gets a display mode of the game's screen. Without a game window, that is the main screen.
GrDdiResult DxEnumMode(DxBackEnd& backEnd, DxDevice* device, const GrCmdEnumMode& command) {
    if (!DxGetDirect3D(backEnd)) return GrDdiResult::kNoDirect3D;
    DxAdapterInfo info;
    if (!DxAdapterGet(backEnd, command.adapter, info)) return GrDdiResult::kNoDevice;
    GrDevMode windowMode;
    const bool hasWindow = device && device->layer.deviceGetMode(device->id, windowMode);
    std::vector<GrDisplayMode> modes;
    if (hasWindow) {
        if (device->window.modes.empty()) DxWindowChoosePlace(*device);
        modes = device->window.modes;
    } else {
        modes = DxListModes(HostScreenList(nullptr).front());
    }
    if (command.index >= modes.size()) return GrDdiResult::kBadIndex;
    *command.mode = modes[command.index];
    return GrDdiResult::kOk;
}

GrDdiResult DxSetCursor(DxDevice& device, const GrCmdSetCursor& command) {
    if (!(device.adapter.caps & kDxHardware)) return GrDdiResult::kFailed;  // keeps the desktop's cursor
    device.window.cursor = command.texture;
    device.window.hotX = command.hotX;
    device.window.hotY = command.hotY;
    DxWindowUpdateCursor(device);
    return GrDdiResult::kOk;
}

// The cursor's picture is the upper left corner of a texture, without the pixels that are less than half opaque. The
// cursor is enlarged by the same factor as the game's picture.
void DxWindowUpdateCursor(DxDevice& device) {
    constexpr uint32_t kSize = 32, kOpaque = 0x80000000;
    const DxWindow& window = device.window;
    const uint32_t scale =
        std::max(uint32_t(window.place.window.height) / std::max(window.place.picture.height, 1u), 1u);
    const uint32_t side = kSize * scale;
    std::vector<uint32_t> picture(side * side);
    if (window.cursor && device.layer.textureExists(window.cursor)) {
        const ImgSize size = device.layer.textureDescribe(window.cursor).size;
        Array<uint32_t> pixels;
        pixels.SetCount(size.width * size.height);
        device.layer.textureRead(window.cursor, 0, {pixels.Data(), kImgArgb8888, size, size.width * 4});
        for (uint32_t y = 0; y < std::min(size.height * scale, side); ++y)
            for (uint32_t x = 0; x < std::min(size.width * scale, side); ++x)
                if (uint32_t pixel = pixels[y / scale * size.width + x / scale]; pixel >= kOpaque)
                    picture[y * side + x] = pixel;
    }
    const HostSurface surface = {picture.data(), int32_t(side), int32_t(side), int32_t(side)};
    HostCursorSet(surface, window.hotX * int32_t(scale), window.hotY * int32_t(scale));
}

void DxRunImeCommand(const GrCmdIme& command) {
    const auto candidate = uint32_t(command.second);  // the chosen one, or one on the page to show
    switch (command.operation) {
        case kGrImeDisable: return ImeDisable();
        case kGrImeEnable: return ImeEnable();
        case kGrImeCloseCandidates: return ImeCloseCandidates();
        case kGrImeChoose: return ImeSelectCandidate(candidate);
        case kGrImeGoToPage: return ImeSelectCandidatePage(candidate);
        case kGrImeCancel: return ImeCancelComposition();
        case kGrImeComplete: return ImeCompleteComposition();
        default: EdCheck(false);
    }
}
