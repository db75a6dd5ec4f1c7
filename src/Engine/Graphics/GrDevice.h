// The graphics device: the window that the game draws in, its settings, and the frames drawn into it.
//
//     GrDeviceClear(device, kGrClearColor | kGrClearDepth, color);
//     GrDeviceRenderModels(device, models);
//     GrDeviceEndFrame(device);
//
// A null handle stands for the current device: the one that GrDeviceSetCurrent chose, or else the first one created.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Image/Image.h"

struct HostWindow;

enum class GrBackEndKind : uint32_t { kChoose = 0, kDx8 = 2, kDx9 = 3, kNoDevice = 4 };

// Returns null if the back-end refuses.
HGrDevice GrDeviceCreate(GrBackEndKind kind, uint32_t adapter, HGrDevice copySettingsFrom);
void GrDeviceSetCurrent(HGrDevice device);
bool GrDeviceExists();
GrDeviceId GrDeviceGetCurrentId();
GrBackEndKind GrDeviceGetBackEnd(HGrDevice device);
HostWindow* GrDeviceGetWindow(HGrDevice device);
void GrDeviceSetTitle(HGrDevice device, const char16_t* title);

// What the computer's graphics adapters can do. These calls need no device.
struct GrAdapterInfo {
    char16_t description[128];
    uint32_t caps;         // GrCaps (GrProgram.h)
    uint32_t videoMemory;  // in bytes
};
struct GrDisplayMode {
    ImgSize size;
    uint32_t bitsPerPixel;
    uint32_t refreshRate;
};
GrBackEndKind GrDeviceSelectBackEnd();
bool GrDeviceQueryAdapter(GrBackEndKind kind, uint32_t adapter, GrAdapterInfo& info);
bool GrDeviceEnumMode(GrBackEndKind kind, uint32_t adapter, uint32_t index, GrDisplayMode& mode);

// Settings, one set for each window mode. They take effect with the next frame, or with GrDeviceApplySettings.
// kOwnSize draws into a hidden window, whose picture can have any size.
enum class GrDevMode : uint32_t { kFullScreen, kOwnSize, kWindowed, kNone };
enum class GrDevSetting : uint32_t {
    kColorDepth = 0,  // in full screen: 16 or 32 bits
    kLockableBackBuffer = 2,
    kFrameRateLimit = 3,  // frames per second
    kGamma = 4,           // 16.16 fixed point, 0 for 1.0
    kAntiAliasing = 5,
    kLeft = 6,
    kTop = 7,
    kRefreshRate = 8,
    kShaderLevel = 9,
    kWidth = 10,
    kHeight = 11,
    kAnisotropy = 12,
    kSkippedMipLevels = 13,
    kShaderEffects = 14,
    kVerticalSync = 15,
    kBorderless = 16,
    kAdapterVendor = 17,  // 17 to 21 and 24 are set by the back-end
    kAdapterChip = 18,
    kCaps = 19,
    kEffectRating = 20,  // how well the adapter copes with screen effects, from 0 to 2
    kShadowRating = 21,  // how well it copes with reflections and shadows, from 0 to 2
    kVideoMemory = 24,
    kCount = 25,
};
uint32_t GrDeviceGetSetting(HGrDevice device, GrDevSetting setting);  // 0 if it isn't set
uint32_t GrDeviceGetModeSetting(HGrDevice device, GrDevMode mode, GrDevSetting setting);
void GrDeviceSetModeSetting(HGrDevice device, GrDevMode mode, GrDevSetting setting, uint32_t value);
GrDevMode GrDeviceGetMode(HGrDevice device);
void GrDeviceSetMode(HGrDevice device, GrDevMode mode);
bool GrDeviceFillsScreen(HGrDevice device);  // true for a borderless window, too
bool GrDeviceApplySettings(HGrDevice device);
void GrDeviceClearCaps(HGrDevice device, uint32_t mask);  // `mask`: GrCaps that the back-end must do without
enum GrImeOperation : uint32_t {
    kGrImeDisable,
    kGrImeEnable,
    kGrImeCloseCandidates,
    kGrImeChoose,    // `second` is the candidate's index
    kGrImeGoToPage,  // `second` is the index of a candidate on the page
    kGrImeCancel,
    kGrImeComplete,
};
// Controls the input method, with which players write Chinese, Japanese or Korean. `first` isn't used.
void GrDeviceSetImeState(HGrDevice device, GrImeOperation operation, UserWord first, UserWord second);

// Drawing. The first call that draws begins a frame.
enum GrClearFlags : uint32_t { kGrClearColor = 1, kGrClearDepth = 2, kGrClearStencil = 4 };
void GrDeviceClear(HGrDevice device, uint32_t flags, GrArgb color);
enum GrRenderFlags : uint32_t {
    kGrRenderPreviousOrder = 1,  // draws opaque materials in the same order as the previous GrDeviceRenderModels
    kGrRenderOnlyOverlay = 2,    // draws only parts in kGrSortOverlay, which all other calls leave out
};
void GrDeviceRenderModels(HGrDevice device, std::span<const HGrModel> models, uint32_t flags = 0);
bool GrDeviceFlush(HGrDevice device);     // submits everything drawn so far; then the render target can change
void GrDeviceEndFrame(HGrDevice device);  // shows the picture
// Submits everything drawn so far, and resets the device. Despite its name, this doesn't show the picture.
void GrDevicePresent(HGrDevice device);
// Returns how often the device has been reset, not the number of frames. After a reset, render targets may have lost
// their contents.
uint32_t GrDeviceGetFrameCount(HGrDevice device);

void GrDeviceSetViewport(HGrDevice device, const GrRect& fractions);  // of the target's size; y counts upward
void GrDeviceSetClipPlanes(HGrDevice device, std::span<const GrPlane> planes);
void GrDeviceSetRenderTarget(HGrDevice device, HGrTexture texture, bool hasDepth = true);  // null: the back buffer
bool GrDeviceCopyBackBuffer(HGrDevice device, HGrTexture texture);
void GrDeviceReadBackBuffer(HGrDevice device, ImgFormat format, ImgSize size, void* pixels);
void GrDeviceSetCursor(HGrDevice device, HGrTexture texture, int32_t hotX, int32_t hotY);
void GrDeviceSetShaderConstant(HGrDevice device, uint32_t constant, const Vec4& value);
void GrDeviceSetShaderConstant(const char* name, const Vec4& value);  // for the current device

// Haze hides what is far away or low down. If `end` is 0, there is none.
void GrDeviceSetHaze(HGrDevice device, GrArgb color, float start, float end);
void GrDeviceSetHazeHeight(HGrDevice device, float low, float high);
uint32_t GrDevicePushHaze(HGrDevice device);  // saves the haze, and returns the stack's new size
void GrDevicePopHaze(HGrDevice device);

// Loads textures and materials before they are first drawn.
void GrDevicePreloadTextures(HGrDevice device, std::span<const HGrTexture> textures);
bool GrDevicePrepareMaterial(HGrDevice device, HGrMaterial material);

// Debug views for developers: 1 is the performance display, 2 to 5 are flat colours (GrDebug.h).
void GrDeviceSetDebugView(HGrDevice device, uint32_t view);
uint32_t GrDeviceGetDebugView(HGrDevice device);
