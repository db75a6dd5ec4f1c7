// The game's window: its place, its cursor, and what of its input concerns the picture.
#include <algorithm>

#include "Base/rtl/Str.h"
#include "Engine/Dx/DxDev.h"
#include "Platform/Dialog/DnPicture.h"
#include "Platform/OsInput.h"

namespace {

void Store(DxDevice& device, std::initializer_list<std::pair<GrDevSetting, int32_t>> values, bool isChange) {
    for (const auto& [setting, value] : values)
        device.layer.deviceSetSetting(device.id, device.window.mode, setting, uint32_t(value), isChange);
}

// To another mode, or back when the device can't do that.
void SwitchMode(DxDevice& device, GrDevMode mode) {
    const GrDevMode before = device.window.mode;
    device.layer.deviceSetMode(device.id, mode, false);
    if (DxDeviceApplySettings(device, kDxApplyAll)) return;
    device.layer.deviceSetMode(device.id, before, false);
    DxDeviceApplySettings(device, kDxApplyAll);
}

bool IsBorderless(const DxDevice& device) {
    return device.version.number == 9 && device.window.mode == GrDevMode::kWindowed &&
           DxGetSetting(device, GrDevSetting::kBorderless);
}

void HoldCursor(const DxDevice& device, bool isHeld) {
    const HostRect place = HostWindowGetPlace(device.window.host), inside = {0, 0, place.width, place.height};
    HostCursorClip(device.window.host, isHeld ? &inside : nullptr);
}

bool PressKey(DxDevice& device, const HostInput& input) {
    constexpr int32_t kEnter = 0x1C, kF4 = 0x3E;
    if (!(input.modifiers & kHostAlt) || input.isRepeat) return false;
    if (input.value == kEnter)
        SwitchMode(device,
                   device.window.mode == GrDevMode::kFullScreen ? GrDevMode::kWindowed : GrDevMode::kFullScreen);
    else if (input.value == kF4)
        OsInputPost({.kind = OsInputKind::kClose});
    return false;
}

void PressCharacter(DxDevice& device, const HostInput& input) {
    if (!device.hud) return;
    if (input.modifiers & kHostAlt)
        DxPerfOverlayToggle(device, char16_t(input.value));
    else if (input.value == u'\t')
        DxPerfOverlayCycle(device, input.modifiers & kHostShift);
}

// A picture smaller than its screen is stretched, and so are the places that the mouse points to.
bool ScaleMouse(const DxDevice& device, const HostInput& input) {
    const HostRect shown = HostWindowGetPlace(device.window.host), &picture = device.window.place;
    if (shown.width == picture.width && shown.height == picture.height) return false;
    HostInput scaled = input;
    scaled.x = input.x * picture.width / std::max(shown.width, 1);
    scaled.y = input.y * picture.height / std::max(shown.height, 1);
    OsInputRecord record;
    if (OsInputTranslate(scaled, record)) OsInputPost(record);
    return true;
}

// To the screen on which it was left. Where it never was on one, it stays on the main one.
void ReturnToScreen(const DxDevice& device) {
    auto get = [&](GrDevSetting setting) { return int32_t(DxGetSetting(device, setting)); };
    HostRect place = {get(GrDevSetting::kLeft), get(GrDevSetting::kTop), 256, 256};
    if (device.window.mode == GrDevMode::kWindowed) {
        place.width = get(GrDevSetting::kWidth);
        place.height = get(GrDevSetting::kHeight);
    }
    if (place.x || place.y) HostWindowSetPlace(device.window.host, place);
}

// Until somebody chooses a size, it is the screen's own, also on the next screen: all its pixels, or a whole part of
// them where they are too fine for the interface's letters.
HostRect FindFullPlace(DxWindow& window, const HostRect& wanted) {
    constexpr int32_t kMostLines = 1600;
    if (wanted.width && wanted != window.ownFull) return wanted;
    const HostScreenMode screen = HostScreenGetMode(window.host);
    const int32_t parts = 1 + screen.height / (kMostLines + 1);
    return window.ownFull = {0, 0, screen.width / parts, screen.height / parts};
}

HostRect KeepOnScreen(const DxWindow& window, HostRect place) {
    const HostRect area = HostScreenGetWorkArea(window.host);
    const HostBorder border = HostWindowGetBorder(window.host);
    // Since it last was a window, the screen on which it lay may have gone.
    const DxLook& before = window.reported;
    if (!before.size.width || before.mode == GrDevMode::kFullScreen || before.isBorderless) {
        if (place.x + place.width / 2 >= area.x + area.width) place.x = area.x;
        if (place.y + place.height / 2 >= area.y + area.height) place.y = area.y;
    }
    return {std::max(place.x, area.x + border.left), std::max(place.y, area.y + border.top),
            std::min(place.width, area.width - border.left - border.right),
            std::min(place.height, area.height - border.top - border.bottom)};
}

// True: the game doesn't hear of it.
bool DxWindowProc(const HostInput& input, UserWord owner) {
    DxDevice& device = *reinterpret_cast<DxDevice*>(owner);
    DxWindow& window = device.window;
    const bool isFullScreen = window.mode == GrDevMode::kFullScreen;
    switch (input.kind) {
        case HostInputKind::kMoved:
            if (!isFullScreen) Store(device, {{GrDevSetting::kLeft, input.x}, {GrDevSetting::kTop, input.y}}, true);
            break;
        case HostInputKind::kResized:
            if (isFullScreen) return true;
            Store(device, {{GrDevSetting::kWidth, input.x}, {GrDevSetting::kHeight, input.y}}, true);
            window.reported.size = {uint32_t(input.x), uint32_t(input.y)};
            break;
        case HostInputKind::kRestored:
            OsInputPost({.kind = OsInputKind::kResized, .x = window.place.width, .y = window.place.height});
            return true;
        case HostInputKind::kMaximized:
            HostWindowRestore(window.host);
            SwitchMode(device, GrDevMode::kFullScreen);
            break;
        case HostInputKind::kScreenChanged:
            if (window.mode == GrDevMode::kWindowed) DxDeviceApplySettings(device, kGrDirtySize | kGrDirtyColorDepth);
            break;
        case HostInputKind::kFocusGained: HoldCursor(device, isFullScreen); break;
        case HostInputKind::kFocusLost: HoldCursor(device, false); break;
        case HostInputKind::kKeyDown: return PressKey(device, input);
        case HostInputKind::kCharacter: PressCharacter(device, input); break;
        case HostInputKind::kMouseMove:
        case HostInputKind::kMouseDown:
        case HostInputKind::kMouseUp:
        case HostInputKind::kMouseWheel: return ScaleMouse(device, input);
        default: break;
    }
    return false;
}

}  // namespace

bool DxWindowCreate(DxDevice& device) {
    HostRect place = HostScreenGetWorkArea(nullptr);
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
    HostCursorClip(host, nullptr);
    HostCursorSet(nullptr, 0, 0);
    OsInputDetach(host);
    HostWindowClose(host);
}

void DxWindowFindPlace(DxDevice& device) {
    DxWindow& window = device.window;
    if (!window.reported.size.width) ReturnToScreen(device);  // it wasn't shown yet
    const bool isWindow = window.mode == GrDevMode::kWindowed, isFullScreen = window.mode == GrDevMode::kFullScreen,
               isBorderless = IsBorderless(device);
    HostRect place = {0, 0, 256, 256};
    if (isWindow) place = HostWindowGetPlace(window.host);
    if (isFullScreen) place = {};
    const std::pair<GrDevSetting, int32_t&> settings[] = {{GrDevSetting::kLeft, place.x},
                                                          {GrDevSetting::kTop, place.y},
                                                          {GrDevSetting::kWidth, place.width},
                                                          {GrDevSetting::kHeight, place.height}};
    for (auto [setting, value] : settings) value = int32_t(DxGetSetting(device, setting, uint32_t(value)));
    if (isWindow && std::exchange(window.isBorderless, isBorderless) != isBorderless)
        std::swap(place, window.framedPlace);
    if (isFullScreen)
        place = FindFullPlace(window, {0, 0, place.width, place.height});
    else
        place = isBorderless ? HostScreenGetArea(window.host) : KeepOnScreen(window, place);
    place.width = std::max(place.width, 1);
    place.height = std::max(place.height, 1);
    window.place = place;
    for (auto [setting, value] : settings) Store(device, {{setting, value}}, false);
}

void DxWindowShow(DxDevice& device) {
    DxWindow& window = device.window;
    const bool isFullScreen = window.mode == GrDevMode::kFullScreen,
               coversScreen = isFullScreen || IsBorderless(device);
    HostWindowSetFullScreen(window.host, coversScreen, int32_t(DxGetSetting(device, GrDevSetting::kRefreshRate)));
    if (!coversScreen) HostWindowSetPlace(window.host, window.place);
    if (window.mode == GrDevMode::kOwnSize)
        HostWindowHide(window.host);
    else
        HostWindowShow(window.host);
    HoldCursor(device, isFullScreen && HostWindowHasFocus(window.host));

    const DxLook look = {
        {uint32_t(window.place.width), uint32_t(window.place.height)}, window.mode, window.isBorderless};
    if (std::exchange(window.reported, look) == look) return;
    OsInputPost({.kind = OsInputKind::kResized, .x = window.place.width, .y = window.place.height});
}

GrDdiResult DxSetCursor(DxDevice& device, const GrCmdSetCursor& command) {
    if (!(device.adapter.caps & kDxHardware)) return GrDdiResult::kFailed;
    device.window.cursor = command.texture;
    device.window.hotX = command.hotX;
    device.window.hotY = command.hotY;
    DxWindowUpdateCursor(device);
    return GrDdiResult::kOk;
}

// The picture is the upper left corner of a texture. What is mostly clear in it is left out.
void DxWindowUpdateCursor(DxDevice& device) {
    constexpr uint32_t kSize = 32, kOpaque = 0x80000000;
    const DxWindow& window = device.window;
    uint32_t picture[kSize * kSize] = {};
    if (window.cursor && device.layer.textureExists(window.cursor)) {
        const ImgSize size = device.layer.textureDescribe(window.cursor).size;
        Array<uint32_t> pixels;
        pixels.SetCount(size.width * size.height);
        device.layer.textureBlt(window.cursor, 0, {pixels.Data(), kImgArgb8888, size, size.width * 4});
        for (uint32_t y = 0; y < std::min(size.height, kSize); ++y)
            for (uint32_t x = 0; x < std::min(size.width, kSize); ++x)
                if (uint32_t pixel = pixels[y * size.width + x]; pixel >= kOpaque) picture[y * kSize + x] = pixel;
    }
    const HostSurface surface = {picture, kSize, kSize, kSize};
    HostCursorSet(&surface, window.hotX, window.hotY);
}

void DxIme(const GrCmdIme& command) {
    const auto candidate = uint32_t(command.second);
    switch (command.operation) {
        case 0: return ImeDisable();
        case 1: return ImeEnable();
        case 2: return ImeCloseCandidates();
        case 3: return ImeSelectCandidate(candidate);
        case 4: return ImeSelectCandidatePage(candidate);
        case 5: return ImeCancelComposition();
        case 6: return ImeCompleteComposition();
        default: EdCheck(false);
    }
}
